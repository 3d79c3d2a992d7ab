import { cropInFrame, cropStage, holdPan } from '@/lib/core/images/cropGeometry'

const PHONE = { width: 400, height: 1000 }
const PHOTO = { width: 4000, height: 2000 }
const CENTRE = { x: 0, y: 0 }

test('an image covers a frame with a fixed ratio, and is shown whole without one', () => {
  const square = cropStage(PHOTO, PHONE, undefined, 1)
  expect(square).toEqual({
    frame: { width: 400, height: 400 },
    base: { width: 800, height: 400 },
    scale: 0.2,
  })
  const whole = cropStage(PHOTO, PHONE, undefined, undefined)
  expect(whole.frame).toEqual({ width: 400, height: 200 })
  expect(whole.base).toEqual(whole.frame)
})

test('the frame fits into the available height', () => {
  expect(cropStage(PHOTO, PHONE, undefined, 0.4).frame).toEqual({ width: 248, height: 620 })
  expect(cropStage(PHOTO, PHONE, 300, 1).frame).toEqual({ width: 300, height: 300 })
})

test('panning ends where the image would leave the frame', () => {
  const { base, frame } = cropStage(PHOTO, PHONE, undefined, 1)
  expect(holdPan(500, base.width, frame.width, 1)).toBe(200)
  expect(holdPan(-500, base.height, frame.height, 1)).toBeCloseTo(0)
  expect(holdPan(-500, base.height, frame.height, 2)).toBe(-200)
})

test.each([
  ['the middle at first', 1, CENTRE, { x: 0.25, y: 0, w: 0.5, h: 1 }],
  ['the left part after a pan to the right', 1, { x: 200, y: 0 }, { x: 0, y: 0, w: 0.5, h: 1 }],
  ['a smaller part when zoomed in', 2, { x: 0, y: -200 }, { x: 0.375, y: 0.5, w: 0.25, h: 0.5 }],
])('the frame shows %s', (_, zoom, offset, crop) => {
  expect(cropInFrame(PHOTO, cropStage(PHOTO, PHONE, undefined, 1), zoom, offset)).toEqual(crop)
})

test('an image of unknown size gives no crop', () => {
  const source = { width: 0, height: 0 }
  expect(cropInFrame(source, cropStage(source, PHONE, undefined, 1), 1, CENTRE)).toBeNull()
})
