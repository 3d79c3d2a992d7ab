/*
 * Fills the tabs and the scrolling list from which items are chosen. Each button shows a
 * thumbnail, rendered with three.js from the same solids that `items` builds for a room. Pictures
 * are only drawn when their button comes near the visible part of the list. A click passes the
 * item's tool id to the callback and changes nothing here.
 */
import {
  Box3,
  DirectionalLight,
  HemisphereLight,
  PerspectiveCamera,
  Scene,
  Vector3,
  WebGLRenderer,
} from 'three'

import { CABINET_TYPES, type CabinetTypeId } from '@/lib/cabinet/model/cabinetTypes'
import { FURNITURE_TYPES, furnToolId, furnTypeOfTool } from '@/lib/cabinet/model/furnitureTypes'
import type { LayoutPart } from '@/lib/cabinet/model/layout'
import { own } from '@/lib/cabinet/model/ownKeys'
import { PART_TYPES } from '@/lib/cabinet/model/partTypes'
import { sizeText, toolName } from '@/lib/cabinet/model/tools'

import { cabinetSolids, furnitureSolids, partSolids } from './items'
import { disposeOf, meshOf, type Solid } from './solids'

/** Items that show a member's own picture are left out, because this page can't store pictures. */
const TABS = {
  櫃體: Object.keys(CABINET_TYPES),
  展示架: Object.keys(PART_TYPES).filter((type) => type !== 'standee'),
  家具: Object.entries(FURNITURE_TYPES)
    .filter(([, { custom }]) => !custom)
    .map(([type]) => furnToolId(type)),
}

/**
 * Builds an item as it looks before anyone changes it. Parts and cabinets need a layout entry to
 * be drawn, so they get one with empty ids, zero positions and, for a cabinet, its default
 * shelves.
 */
function solidsOf(tool: string): Solid[] {
  const furniture = furnTypeOfTool(tool)
  if (furniture) return furnitureSolids(furniture)
  if (!own(CABINET_TYPES, tool)) {
    return partSolids({ id: '', type: tool, x: 0, z: 0, rot: 0, surface: 0 } as LayoutPart, 0)
  }
  const type: CabinetTypeId = tool
  const shelves = [...CABINET_TYPES[type].defaultShelves]
  return cabinetSolids({
    id: '',
    type,
    wall: '',
    col: 0,
    row: 0,
    finish: 'oak',
    shelves,
    parts: [],
  })
}

/** An item's name. Unlike `toolName`, it doesn't include a cabinet's size. */
export const nameOf = (tool: string) =>
  own(CABINET_TYPES, tool) ? CABINET_TYPES[tool].name : toolName(tool)

/** Returns a function that draws an item's thumbnail and returns it as a data URL. */
function photographer() {
  // All thumbnails share this renderer, because browsers limit how many WebGL contexts can be
  // alive at once.
  const renderer = new WebGLRenderer({ antialias: true, alpha: true })
  renderer.setSize(168, 128)
  const scene = new Scene()
  const sun = new DirectionalLight('#ffffff', 2)
  sun.position.set(1, 2, 3)
  scene.add(new HemisphereLight('#ffffff', '#c9b8a0', 2.2), sun)
  const camera = new PerspectiveCamera(24, 168 / 128, 0.01, 50)
  return (tool: string) => {
    const thing = meshOf(solidsOf(tool))
    scene.add(thing)
    const box = new Box3().setFromObject(thing)
    const middle = box.getCenter(new Vector3())
    const reach = box.getSize(new Vector3()).length()
    // The distance follows from the item's diagonal, so small and large items fill the picture
    // alike. For a diagonal of 1 it is 2.5, where a view of 24 degrees is about 1.06 high, just
    // enough at any angle.
    camera.position.copy(middle).add(new Vector3(0.5, 0.42, 1).setLength(reach * 2.5))
    camera.lookAt(middle)
    renderer.render(scene, camera)
    // The next picture must not show this item, and its geometry would otherwise stay in graphics
    // memory.
    scene.remove(thing)
    disposeOf(thing)
    // Must be read in the same task as the rendering, since WebGL may clear the canvas afterwards.
    return renderer.domElement.toDataURL()
  }
}

/** Fills the palette, from which items are added to the room. */
export function createPalette(onChoose: (tool: string) => void) {
  const tabs = document.querySelector('#tabs')!
  const tools = document.querySelector('#tools')!
  const pictureOf = photographer()
  const watcher = new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) {
        // An image that already has a picture is skipped, so scrolling back and forth doesn't draw
        // it again.
        if (!(target instanceof HTMLImageElement) || !isIntersecting || target.src) continue
        target.src = pictureOf(target.dataset.tool ?? '')
      }
    },
    { root: tools, rootMargin: '0px 200px' },
  )

  const open = (name: string, list: readonly string[]) => {
    for (const tab of tabs.children) tab.ariaSelected = String(tab.textContent === name)
    // The old tab's images are about to be removed, so they needn't be watched any longer.
    watcher.disconnect()
    tools.replaceChildren(
      ...list.map((tool) => {
        const button = document.createElement('button')
        const image = document.createElement('img')
        const label = document.createElement('span')
        image.dataset.tool = tool
        // Left empty because the label beside it already names the item to screen readers.
        image.alt = ''
        label.textContent = nameOf(tool)
        button.title = `${nameOf(tool)} ${sizeText(tool)}`
        button.append(image, label)
        button.onclick = () => onChoose(tool)
        watcher.observe(image)
        return button
      }),
    )
    tools.scrollLeft = 0
  }
  for (const [name, list] of Object.entries(TABS)) {
    const tab = document.createElement('button')
    tab.role = 'tab'
    tab.textContent = name
    tab.onclick = () => open(name, list)
    tabs.append(tab)
  }
  // Opens one tab at once, so that the list isn't empty before the first click.
  open('櫃體', TABS.櫃體)
}
