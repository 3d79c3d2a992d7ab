/*
 * Connects the page's controls to the room. `Workspace` delivers a room, which becomes a
 * `RoomEditor`. The palette, the buttons and the pointer edit through it, and `finishEdit` redraws
 * the room and hands accepted edits back to `Workspace`. Quality settings and photo mode are kept
 * apart from the room and reported to the app through the bridge.
 */
import { decodeB1 } from '@/lib/cabinet/format/b1'
import { encodeB1 } from '@/lib/cabinet/format/packing'
import type { B1Payload } from '@/lib/cabinet/format/payload'
import { furnToolId } from '@/lib/cabinet/model/furnitureTypes'
import { configureStableIds } from '@/lib/cabinet/model/itemIds'
import { getCabinet } from '@/lib/cabinet/model/layout'
import { createCabinetUiBridge } from '@/lib/cabinet/page/uiBridge'
import type { QualityState } from '@/lib/cabinet/page/uiChannel'
import palette from '@/lib/core/palette.json'

import { appWindow, tellApp } from './appWindow'
import { RoomEditor } from './editor'
import { createPalette, nameOf } from './palette'
import { RoomView } from './view'
import { Workspace } from './workspace'

const find = <Type extends HTMLElement>(selector: string) => document.querySelector<Type>(selector)!

const dark = matchMedia('(prefers-color-scheme: dark)')
/**
 * Writes the colours as CSS variables on the root element, so a change of the system's colour
 * scheme takes effect without a reload.
 */
const applyColors = () => {
  const colors = palette[dark.matches ? 'dark' : 'light']
  for (const [name, color] of Object.entries(colors)) {
    document.documentElement.style.setProperty(`--${name}`, color)
  }
}
dark.onchange = applyColors
applyColors()

// A UUID without dashes has 32 digits, and 31 are kept, so an id with a one-letter kind has 32
// characters.
configureStableIds((kind) => kind + crypto.randomUUID().replaceAll('-', '').slice(0, 31))

const view = new RoomView(find('#room'))
/**
 * Undefined until a first room has been decoded, which is why the handlers below check it.
 */
let editor: RoomEditor | undefined

const workspace = new Workspace((payload, isEditable) => {
  try {
    // If decoding throws, the assignment doesn't happen: the previous editor stays in use, and the
    // caller gets false.
    editor = new RoomEditor(view, decodeB1(payload))
  } catch {
    return false
  }
  document.body.classList.toggle('locked', !isEditable)
  refresh()
  return true
})

let noticeTimer = 0
function showNotice(text: string) {
  find('#notice').textContent = text
  // Otherwise the previous notice's timer would remove the new text before its 2600 ms are over.
  clearTimeout(noticeTimer)
  noticeTimer = window.setTimeout(() => showNotice(''), 2600)
}

/** Draws the room as it is now, with what is selected. */
function refresh() {
  if (!editor) return
  const { room, selected } = editor
  view.show(room)
  const cabinet = getCabinet(room.layout, selected.cabinet)
  const part = cabinet?.parts.find(({ id }) => id === selected.part)
  const item = room.layout.furniture.find(({ id }) => id === selected.furniture)
  // A part goes before its cabinet. A selected id that is no longer in the room finds nothing, so
  // it leaves no mark.
  view.mark(part && cabinet ? { cabinet, part } : (cabinet?.id ?? item?.id ?? null))
  // Describes the canvas to screen readers.
  const { cabinets, furniture } = room.layout
  const tools = [
    ...cabinets.flatMap(({ type, parts }) => [type, ...parts.map((inside) => inside.type)]),
    ...furniture.map(({ type }) => furnToolId(type)),
  ]
  find('#room').ariaLabel = tools.map(nameOf).join('、') || '空房間'
  const tool = part?.type ?? cabinet?.type ?? (item && furnToolId(item.type))
  find('#selection').hidden = tool === undefined
  find('#selection span').textContent = tool ? nameOf(tool) : ''
  // Cabinets can't be turned, so the button only shows for parts and furniture.
  find('#turn').hidden = !part && !item
}

/** Saves an accepted edit, or shows why it was refused. */
function finishEdit(verdict: true | string) {
  if (verdict !== true) showNotice(verdict)
  // Redraws after a refusal too, but only accepted edits go on to be saved.
  refresh()
  if (verdict !== true || !editor) return
  try {
    workspace.change(encodeB1(editor.room) satisfies B1Payload)
  } catch {
    showNotice('房間已經放滿了')
  }
}

createPalette((tool) => editor && finishEdit(editor.add(tool)))
find('#turn').onclick = () => editor && finishEdit(editor.turn())
find('#remove').onclick = () => editor && finishEdit(editor.remove())

// A tap selects an item, and a second tap on a cabinet moves the camera closer to it. The selected
// item can be dragged.
const canvas = find<HTMLCanvasElement>('#room')
/**
 * The gesture from pressing to releasing. Whether the pressed item was already selected is settled
 * at the start, and decides if moving drags the item or leaves the pointer to the camera controls.
 */
let press: { x: number; y: number; isSelected: boolean; moved: boolean } | null = null
const isEditing = () => !document.body.matches('.locked, .photo')

// The capture phase makes this run before ordinary listeners on the canvas, so the camera controls
// are already off when a drag of an item begins.
canvas.addEventListener(
  'pointerdown',
  (event) => {
    if (!editor || !event.isPrimary || !isEditing()) return
    const { cabinet, part, furniture } = editor.under(view.rayAt(event))
    const { selected } = editor
    const isSelected =
      (cabinet ?? furniture) !== undefined &&
      cabinet === selected.cabinet &&
      furniture === selected.furniture &&
      // A cabinet can also be dragged by one of its parts, unless a part is selected.
      (selected.part === undefined || part === selected.part)
    press = { x: event.clientX, y: event.clientY, isSelected, moved: false }
    view.controls.enabled = !isSelected
  },
  { capture: true },
)
canvas.addEventListener('pointermove', (event) => {
  if (!press || !editor) return
  // Up to 6 pixels still count as a tap: 3 across and 4 down make 5. Once passed, the limit stays
  // passed, so returning to the start doesn't turn a drag into a tap.
  press.moved ||= Math.hypot(event.clientX - press.x, event.clientY - press.y) > 6
  if (!press.moved || !press.isSelected) return
  const verdict = editor.drag(view.rayAt(event))
  showNotice(verdict === true ? '' : verdict)
  refresh()
})
canvas.addEventListener('pointerup', (event) => {
  const done = press
  press = null
  view.controls.enabled = true
  if (!done || !editor) return
  if (done.moved) {
    // Moves only change the room on screen, and the whole drag is saved once, here. That holds
    // even if the last move was refused, since the item is then at its last accepted place.
    if (done.isSelected) finishEdit(true)
    return
  }
  const { selected } = editor
  // Has to look at the old selection, before the next line replaces it. The same tap can also
  // select a part in the cabinet.
  if (done.isSelected && selected.cabinet && !selected.part) view.approach(selected.cabinet)
  editor.selected = editor.under(view.rayAt(event))
  refresh()
})
canvas.addEventListener('pointercancel', () => {
  press = null
  view.controls.enabled = true
})

const quality: QualityState = { level: 'high', real: 'on', panelOpen: false }
const panel = find<HTMLDialogElement>('dialog')
const bridge = createCabinetUiBridge(
  {
    onCapabilities: (diagnostics) => (find('#diagnostics').hidden = !diagnostics),
    getState: () => quality,
    isPhotoMode: () => document.body.classList.contains('photo'),
    onOpenQuality: () => {
      panel.showModal()
      quality.panelOpen = true
      bridge.emitState()
    },
  },
  location.origin,
  appWindow,
)
/**
 * `getState` returns this same object, so it must be updated before the bridge sends it.
 */
const change = (state: Partial<QualityState>) => {
  Object.assign(quality, state)
  view.setQuality(quality)
  bridge.emitState()
}
change({})
find<HTMLSelectElement>('#level').onchange = ({ target }) =>
  change({ level: (target as HTMLSelectElement).value as QualityState['level'] })
find<HTMLInputElement>('#real').onchange = ({ target }) =>
  change({ real: (target as HTMLInputElement).checked ? 'on' : 'off' })
find('#done').onclick = () => panel.close()
// Also runs when the dialog is closed with the Escape key, so the work is done here and not in the
// button's handler.
panel.onclose = () => {
  change({ panelOpen: false })
  bridge.restoreQualityFocus()
}
find('#diagnostics').onclick = () => {
  panel.close()
  bridge.openDiagnostics()
}

find('#photo button').onclick = () => {
  const mode = document.body.classList.toggle('photo') ? 'photo' : 'edit'
  // If the window has no channel, `JSON.stringify` leaves the key out of the message.
  const { __cabinetModeChannel: channel } = appWindow as { __cabinetModeChannel?: string }
  tellApp(JSON.stringify({ type: 'cabinet:mode', mode, channel }))
  // Photos show no selection. It isn't forgotten, and `refresh` marks it again on the way back.
  view.mark(null)
  if (mode === 'edit') refresh()
}
