import {
  BoxGeometry,
  BufferAttribute,
  Color,
  CylinderGeometry,
  DoubleSide,
  Euler,
  Group,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  Quaternion,
  SphereGeometry,
  Vector3,
  type BufferGeometry,
} from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'

import type { Box } from '@/lib/cabinet/model/boxes'

type Form = 'box' | 'round' | 'cone' | 'ball'
type Finish = 'matte' | 'soft' | 'glass' | 'glow'

/** A simple shape. Every item is drawn as a few of them. */
export interface Solid {
  form: Form
  /** The centre, the size, and the rotation around the vertical axis in radians. */
  at: readonly [number, number, number]
  size: readonly [number, number, number]
  turn: number
  color: string | number
  finish: Finish
}

export const solid = (
  box: Box,
  color: string | number,
  finish: Finish = 'matte',
  form: Form = 'box',
): Solid => ({
  form,
  at: [(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2, (box.z0 + box.z1) / 2],
  size: [box.x1 - box.x0, box.y1 - box.y0, box.z1 - box.z0],
  turn: 0,
  color,
  finish,
})

const FORMS: Record<Form, BufferGeometry> = {
  box: new BoxGeometry(1, 1, 1),
  round: new CylinderGeometry(0.5, 0.5, 1, 28),
  cone: new CylinderGeometry(0.32, 0.5, 1, 28, 1, true),
  ball: new SphereGeometry(0.5, 20, 14),
}

const MATERIALS = {
  matte: new MeshStandardMaterial({ vertexColors: true, roughness: 0.72 }),
  soft: new MeshStandardMaterial({ vertexColors: true, roughness: 1 }),
  glass: new MeshStandardMaterial({
    vertexColors: true,
    transparent: true,
    opacity: 0.2,
    roughness: 0.05,
    depthWrite: false,
  }),
  glow: new MeshBasicMaterial({ vertexColors: true, side: DoubleSide }),
} as const satisfies Record<Finish, unknown>

function shapeOf({ form, at, size, turn, color }: Solid): BufferGeometry {
  const geometry = FORMS[form].clone()
  const rotation = new Quaternion().setFromEuler(new Euler(0, turn, 0))
  geometry.applyMatrix4(new Matrix4().compose(new Vector3(...at), rotation, new Vector3(...size)))
  const { r, g, b } = new Color(color)
  const { count } = geometry.getAttribute('position')
  const colors = Float32Array.from({ length: count * 3 }, (_, i) => [r, g, b][i % 3] ?? 0)
  geometry.setAttribute('color', new BufferAttribute(colors, 3))
  return geometry
}

/** Merges solids into one mesh per finish, which is faster to draw than a mesh for each. */
export function meshOf(solids: readonly Solid[]): Group {
  const group = new Group()
  for (const finish of Object.keys(MATERIALS) as Finish[]) {
    const shapes = solids.filter((body) => body.finish === finish).map(shapeOf)
    if (shapes.length === 0) continue
    const mesh = new Mesh(mergeGeometries(shapes), MATERIALS[finish])
    mesh.castShadow = finish === 'matte' || finish === 'soft'
    mesh.receiveShadow = mesh.castShadow
    group.add(mesh)
  }
  return group
}

export function disposeOf(group: Group) {
  group.traverse((child) => {
    if (child instanceof Mesh) (child.geometry as BufferGeometry).dispose()
  })
}
