/*
 * Fills the height from the mesh's lowest point to just under the pelvis with a crate, so the legs
 * must already be in the mesh.
 */
import type { Mesh } from '../mesh'
import { standing, type Frame } from '../space'
import type { Palette } from '../surfaces'

/** A crate to sit on, from the feet up to the seat. */
export function stool(mesh: Mesh, pelvis: Frame, palette: Palette, depth = 0.09) {
  const wood = palette.add('#8a6a48', 0.15, { pattern: 'wood' })
  const dark = palette.add('#5b432c', 0.15, { pattern: 'wood' })
  const top = pelvis[7]! - depth
  const low = mesh.lowest()
  // At least 0.05, so the crate keeps a positive height even when the seat is not above the feet.
  const high = Math.max(0.05, top - low)
  const at = (x: number, y: number, z: number) =>
    standing([pelvis[3]! + x, y, pelvis[11]! - 0.05 + z])
  mesh.block(at(0, low + high / 2, 0), [0.36, high * 0.98, 0.3], wood, { cut: 0.03 })
  for (const y of [low + 0.02, top - 0.02])
    mesh.block(at(0, y, 0), [0.39, 0.04, 0.33], dark, { cut: 0.1 })
}
