/** Side of a wall cell, in metres like every length here. */
export const CELL = 0.4

/** Standard board thickness. */
export const PANEL = 0.018

/** Unit of shelf heights: the board of level n is centred n steps above the cabinet's bottom. */
export const LEVEL = 0.05

/** A shelf board's thickness, and the gap it keeps to the interior's floor and ceiling. */
export const SHELF = { thickness: 0.012, margin: 0.03 } as const
