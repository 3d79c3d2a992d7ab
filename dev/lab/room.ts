import {
  CanvasTexture,
  DoubleSide,
  Group,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  Path,
  PlaneGeometry,
  RepeatWrapping,
  Shape,
  ShapeGeometry,
  SRGBColorSpace,
  Vector2,
} from 'three'

import type { RoomLook } from '@/lib/cabinet/format/payload'
import { roomDef, wallOpenings } from '@/lib/cabinet/model/currentRoom'
import type { WallPatch } from '@/lib/cabinet/model/layout'
import type { RoomOpening } from '@/lib/cabinet/model/roomOpenings'
import type { RoomWall } from '@/lib/cabinet/model/roomWalls'
import { CURTAIN_COLORS, WALL_COLORS } from '@/lib/cabinet/model/surfaces'

import { meshOf, solid } from './solids'

const FLOORS: Record<string, readonly [color: string, seam: string, isTiled?: true]> = {
  oak: ['#c9a577', '#a98557'],
  lightwood: ['#dcc5a2', '#bfa47c'],
  walnut: ['#7b5a42', '#5d4230'],
  herringbone: ['#b98f61', '#94704a'],
  tile: ['#c3c6c6', '#a2a6a6', true],
  terrazzo: ['#d9d4cb', '#c6c0b5', true],
  concrete: ['#a9a8a4', '#9c9b97', true],
}

/** A repeating texture of boards or tiles, which covers two by two metres. */
function floorTexture(floorId: string): CanvasTexture {
  const [color, seam, isTiled] = FLOORS[floorId] ?? ['#c9a577', '#a98557']
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = 512
  const pen = canvas.getContext('2d')!
  pen.fillStyle = color
  pen.fillRect(0, 0, 512, 512)
  const rows = isTiled ? 4 : 12
  const height = 512 / rows
  for (let row = 0; row < rows; row++) {
    const length = isTiled ? height : 256
    const shift = isTiled ? 0 : (row * 151) % length
    for (let x = shift - length; x < 512; x += length) {
      pen.fillStyle = `rgba(60, 35, 15, ${((row * 7 + Math.round(x)) % 5) * 0.018})`
      pen.fillRect(x, row * height, length, height)
      pen.fillStyle = seam
      pen.fillRect(x, row * height, 1.5, height)
    }
    pen.fillRect(0, row * height, 512, 1.5)
  }
  const texture = new CanvasTexture(canvas)
  texture.colorSpace = SRGBColorSpace
  texture.wrapS = texture.wrapT = RepeatWrapping
  texture.repeat.set(0.5, 0.5)
  texture.anisotropy = 8
  return texture
}

const paint = (finish?: { color?: string }) =>
  WALL_COLORS[(finish?.color ?? 'warm') as keyof typeof WALL_COLORS].color

function openingMeshes({ kind, x0, x1, y0, y1, mullion }: RoomOpening, curtain: string | null) {
  const isDoor = kind === 'door' || kind === 'slider'
  const frame = isDoor ? '#b08a60' : '#f7f5f0'
  const flat = { z0: -0.04, z1: 0.02 }
  const bar = (from: number, to: number, low: number, high: number) =>
    solid({ x0: from, x1: to, y0: low, y1: high, ...flat }, frame)
  const group = meshOf([
    bar(x0 - 0.04, x0, y0, y1 + 0.04),
    bar(x1, x1 + 0.04, y0, y1 + 0.04),
    bar(x0, x1, y1, y1 + 0.04),
    ...(isDoor
      ? [
          solid({ x0, x1, y0, y1, z0: -0.05, z1: -0.01 }, '#caa274'),
          solid({ x0: x1 - 0.12, x1: x1 - 0.05, y0: 0.98, y1: 1.01, z0: 0, z1: 0.05 }, '#4b4b4f'),
        ]
      : [
          bar(x0, x1, y0 - 0.04, y0),
          bar((x0 + x1) / 2 - 0.015, (x0 + x1) / 2 + 0.015, y0, y1),
          ...(mullion === undefined ? [] : [bar(x0, x1, y0 + 0.36, y0 + 0.39)]),
        ]),
    ...(curtain === null
      ? []
      : [x0 - 0.28, x1 + 0.02].flatMap((from) =>
          Array.from({ length: 5 }, (_, i) =>
            solid(
              {
                x0: from + i * 0.052,
                x1: from + i * 0.052 + 0.06,
                y0: 0.05,
                y1: y1 + 0.12,
                z0: 0.14,
                z1: 0.2,
              },
              curtain,
              'soft',
              'round',
            ),
          ),
        )),
  ])
  if (!isDoor) {
    const sky = new Mesh(
      new PlaneGeometry(x1 - x0, y1 - y0),
      new MeshBasicMaterial({ color: '#cfe4f2' }),
    )
    sky.position.set((x0 + x1) / 2, (y0 + y1) / 2, -0.03)
    group.add(sky)
  }
  return group
}

/** A wall in its own frame, seen from the inside only. */
function wallMesh(wall: RoomWall, color: string): Mesh {
  const half = wall.len / 2
  const top = wall.top ?? [
    [-half, wall.height],
    [half, wall.height],
  ]
  const shape = new Shape([
    new Vector2(-half, 0),
    new Vector2(half, 0),
    ...top.map(([x, y]) => new Vector2(x, y)).reverse(),
  ])
  for (const { x0, x1, y0, y1 } of wallOpenings(wall.id)) {
    const corners = [
      [x0, y0],
      [x0, y1],
      [x1, y1],
      [x1, y0],
    ] as const
    shape.holes.push(new Path(corners.map(([x, y]) => new Vector2(x, Math.max(0.001, y)))))
  }
  const mesh = new Mesh(
    new ShapeGeometry(shape),
    new MeshStandardMaterial({ color, roughness: 0.95 }),
  )
  mesh.receiveShadow = true
  return mesh
}

/** Draws the room. `userData.wall` marks the groups that are hidden while they block the view. */
export function drawRoom(
  look: RoomLook,
  hasCurtain: boolean,
  patches: readonly WallPatch[],
): Group {
  const { walls, poly, columns, beams, mezz } = roomDef()
  const room = new Group()

  const floor = new Mesh(
    new ShapeGeometry(new Shape(poly.map(([x, z]) => new Vector2(x, z)))),
    new MeshStandardMaterial({ map: floorTexture(look.floorId), roughness: 0.8, side: DoubleSide }),
  )
  floor.rotation.x = Math.PI / 2
  floor.receiveShadow = true
  room.add(floor)

  const curtain = CURTAIN_COLORS[look.curtainColor as keyof typeof CURTAIN_COLORS].color
  for (const wall of walls) {
    const group = new Group()
    const { x, y, z } = wall.origin
    group.position.set(x, y, z)
    group.rotation.y = wall.rot
    group.userData.wall = wall
    group.add(wallMesh(wall, paint(look.walls[wall.id])))
    group.add(
      meshOf([
        solid(
          { x0: -wall.len / 2, x1: wall.len / 2, y0: 0, y1: 0.07, z0: 0, z1: 0.012 },
          '#f4f1ea',
        ),
        ...patches
          .filter((patch) => patch.wall === wall.id)
          .map((patch) =>
            solid(
              {
                x0: patch.x - patch.w / 2,
                x1: patch.x + patch.w / 2,
                y0: patch.y,
                y1: patch.y + patch.h,
                z0: 0,
                z1: 0.004,
              },
              paint(patch),
              'soft',
            ),
          ),
      ]),
    )
    for (const opening of wallOpenings(wall.id)) {
      group.add(openingMeshes(opening, hasCurtain && opening.curtain ? curtain : null))
    }
    room.add(group)
  }

  const structure = [...columns, ...beams]
  if (mezz) {
    const { rail, gap, ladder, y1 } = mezz
    const post = { y0: y1, y1: rail.y1, z0: rail.z0, z1: rail.z1 }
    structure.push(
      { ...mezz, label: '' },
      { ...post, x0: mezz.x0, x1: gap.x0, label: '' },
      { ...post, x0: gap.x1, x1: mezz.x1, label: '' },
      ...Array.from({ length: 9 }, (_, i) => ({
        x0: ladder.x0,
        x1: ladder.x1,
        y0: (i * ladder.y1) / 9,
        y1: (i * ladder.y1) / 9 + 0.03,
        z0: ladder.z0,
        z1: ladder.z1,
        label: '',
      })),
    )
  }
  room.add(meshOf(structure.map((part) => solid(part, '#e9e3d7'))))
  return room
}
