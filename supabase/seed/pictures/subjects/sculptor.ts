import type { Random } from '../../random'
import type { Mesh } from '../mesh'
import type { Paint, Pose } from '../scene'
import type { Palette } from '../surfaces'

/**
 * Builds a subject, and says how high it flies and where its soles are, if not at its lowest.
 * `random` differs from shot to shot, `design` stays the same for a product.
 */
export type Sculptor = (
  mesh: Mesh,
  palette: Palette,
  paint: Paint,
  pose: Pose,
  random: Random,
  design: Random,
) => { lift: number; soles?: number }
