/*
 * Models hand-held gear in the local axes of a hand or arm frame, so each piece follows the pose
 * of its holder. The sword and the rifle register their own surfaces, while the shield takes two
 * finished surface numbers from its caller.
 */
import type { Mesh } from '../mesh'
import { moved, turned, type Frame } from '../space'
import type { Palette } from '../surfaces'

/** Things to hold: they hang along -y, as the grip does. */
export function sword(mesh: Mesh, grip: Frame, palette: Palette, { size = 1, glow = '' } = {}) {
  const blade = glow
    ? palette.add(glow, 0.3, { glow: 2.2 })
    : palette.add('#c9d0d6', 0.85, { metal: 0.9 })
  const hilt = palette.add('#4a3428', 0.3)
  const guard = palette.add('#b98b3a', 0.7, { metal: 0.7 })
  const f = moved(grip, 0, 0.07 * size, 0)
  mesh.rod(f, [0.04, -0.16 * size], [0.014 * size, 0.013 * size], hilt, 8)
  mesh.ball(moved(f, 0, 0.05, 0), [0.022 * size, 0.022 * size, 0.022 * size], guard)
  mesh.block(moved(f, 0, -0.17 * size, 0), [0.17 * size, 0.024 * size, 0.034 * size], guard)
  // Half the width and the full length of the blade. At size 1 its tip ends at 0.07 - 0.18 - 0.86
  // = -0.97 on the grip's y axis.
  const [w, l] = [0.036 * size, 0.86 * size]
  mesh.plate(
    moved(f, 0, -0.18 * size, 0),
    [
      [-w, 0],
      [w, 0],
      [w * 0.86, -l * 0.88],
      [0, -l],
      [-w * 0.86, -l * 0.88],
    ],
    0.02 * size,
    blade,
    0.9,
  )
}

/**
 * Lays the gun along -y with the stock above the grip. The helper at scales positions only, so
 * each dimension has to be multiplied by size on its own. At size 0.9 the muzzle ends 0.69 * 0.9 =
 * 0.621 below the grip.
 */
export function rifle(mesh: Mesh, grip: Frame, palette: Palette, size = 1, hex = '#3b3f47') {
  const body = palette.add(hex, 0.45)
  const dark = palette.add('#1c1e22', 0.5)
  const lens = palette.add('#ff7a3c', 0.4, { glow: 1.4 })
  const at = (x: number, y: number, z: number) => moved(grip, x * size, y * size, z * size)
  mesh.block(at(0, -0.14, 0.015), [0.06 * size, 0.44 * size, 0.1 * size], body, { cut: 0.2 })
  mesh.block(at(0, 0.17, -0.01), [0.045 * size, 0.2 * size, 0.09 * size], dark, { cut: 0.2 })
  mesh.block(at(0, -0.02, -0.09), [0.035 * size, 0.06 * size, 0.12 * size], dark)
  mesh.rod(at(0, -0.36, 0.03), [0, -0.3 * size], [0.018 * size, 0.018 * size], dark, 10)
  mesh.rod(at(0, -0.62, 0.03), [0, -0.07 * size], [0.027 * size, 0.027 * size], dark, 10)
  mesh.rod(at(0, 0, 0.095), [0, -0.15 * size], [0.024 * size, 0.024 * size], dark, 10)
  mesh.ball(at(0, -0.175, 0.095), [0.018 * size, 0.012 * size, 0.018 * size], lens)
}

export function shield(mesh: Mesh, arm: Frame, face: number, rim: number, size = 1) {
  const f = turned(moved(arm, 0.09, -0.14, 0.02), 0, 90, 0)
  const outline = (
    [
      [-0.2, 0.26],
      [0, 0.33],
      [0.2, 0.26],
      [0.21, -0.05],
      [0, -0.42],
      [-0.21, -0.05],
    ] as const
  ).map(([x, y]): [number, number] => [x * size, y * size])
  mesh.plate(f, outline, 0.05 * size, rim, 0.14)
  // The face is the outline shrunk to 0.84 and pushed forward: its front lies at 0.022 + 0.017 =
  // 0.039 against 0.025 for the rim plate, which leaves a raised face inside a border.
  mesh.plate(
    moved(f, 0, 0, 0.022 * size),
    outline.map(([x, y]) => [x * 0.84, y * 0.84]),
    0.034 * size,
    face,
    0.2,
  )
  mesh.block(moved(f, 0, -0.02 * size, 0.045 * size), [0.05 * size, 0.42 * size, 0.014], rim)
  mesh.block(moved(f, 0, 0.08 * size, 0.045 * size), [0.26 * size, 0.05 * size, 0.014], rim)
}
