/*
 * Checks the tool lookups against the real item tables, so a changed size or name in a table shows
 * up here as a changed text.
 */
import {
  FURNITURE_TYPES,
  furnToolId,
  furnTypeOfTool,
  isCustomFurniture,
  isLampFurniture,
} from '@/lib/cabinet/model/furnitureTypes'
import { isTool, sizeText, toolName } from '@/lib/cabinet/model/tools'

// The rows go through the branches of sizeText(): grid cells, three measures, diameters, floor and
// wall furniture, a range for uploads, and no size.
test.each([
  ['cube', '單格方櫃（1×1 格）', '1×1 格'],
  ['combo', '上展下藏櫃（1.5×4 格）', '1.5×4 格'],
  ['step2', '二階展示架', '30×14×10 cm'],
  ['hexbase', '六角底座', '12.1×14×2.5 cm'],
  ['thickriser', '擋邊厚墊高台', '20×15×1.8 cm'],
  ['turntable', '旋轉展示台', '直徑 25.5、高 3 cm'],
  ['standee', '照片立牌', '8×4×15 cm'],
  ['furn:bed', '雙人床', '144×206 cm'],
  ['furn:plant', '落地盆栽', '直徑 60 cm'],
  ['furn:art_a', '直幅掛畫', '51×67 cm（掛牆）'],
  ['furn:custom_rug', '自訂地毯', '上傳圖片・長邊 60–360 cm'],
  ['erase', '拆除', ''],
])('%s is a tool with a name and a size', (tool, name, size) => {
  expect(isTool(tool)).toBe(true)
  expect(toolName(tool)).toBe(name)
  expect(sizeText(tool)).toBe(size)
})

// `constructor` and `valueOf` are inherited by plain objects, so they would pass as tools if the
// tables were read without an own-key check.
test.each(['furn:', 'furn:constructor', 'bed', 'valueOf', '', 7])('%p is no tool', (tool) => {
  expect(isTool(tool)).toBe(false)
  expect(toolName(tool)).toBe('')
  expect(sizeText(tool)).toBe('')
})

test('recognises the tools for furniture, lamps and picture items', () => {
  const types = Object.keys(FURNITURE_TYPES)
  // Turning each type into a tool id and back has to give the same type.
  expect(types.map((type) => furnTypeOfTool(furnToolId(type)))).toEqual(types)
  expect(types.filter(isLampFurniture)).toEqual(['floorlamp', 'tablelamp', 'desklamp'])
  expect(types.filter(isCustomFurniture)).toEqual(['custom_rug', 'custom_art', 'custom_poster'])
})
