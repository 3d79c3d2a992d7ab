/**
 * Names the choices that describe a picture as closed sets of strings, then bundles one of each
 * into a tuple. The tuple's parts are told apart by position alone, so their order must hold; the
 * shape comes last because it may be left out.
 */
export type Subject =
  | 'mecha'
  | 'knight'
  | 'girl'
  | 'chibi'
  | 'kaiju'
  | 'dragon'
  | 'car'
  | 'bike'
  | 'ship'
  | 'trooper'
  | 'box'

export type Paint =
  | 'crimson'
  | 'navy'
  | 'ivory'
  | 'olive'
  | 'violet'
  | 'gold'
  | 'mint'
  | 'black'
  | 'sky'
  | 'rose'
  | 'copper'
  | 'grey'

/**
 * A table typed as a Record over these names must hold an entry for each, so a new pose fails to
 * compile until it has its stances.
 */
export type Pose = 'stand' | 'aim' | 'slash' | 'leap' | 'kneel' | 'sit' | 'run' | 'guard' | 'wave'

export type Stage =
  'desk' | 'ruin' | 'city' | 'forest' | 'snow' | 'studio' | 'shelf' | 'desert' | 'window' | 'shore'

export type Shape = '4:5' | '1:1' | '3:4' | '2:3' | '9:16' | '4:3' | '3:2' | '16:9' | '1.91:1'

/** What stands before the camera: subject, paint, pose, stage, and the picture's shape. */
export type Scene = [Subject, Paint, Pose, Stage, Shape?]
