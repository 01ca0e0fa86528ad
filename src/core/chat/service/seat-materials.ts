/** What the seats of a question receive of its materials: the port they read through, and the record of it. */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { sumOf } from '../../../shared/basics/sum-of'
import { CHAT_PICTURE_LIMITS } from '../../../shared/material-limits'
import type { MaterialView } from '../../../shared/question/materials'
import { SEAT_SLOTS, type SeatSlot } from '../../../shared/question/vocabulary'
import type { SeatProvider } from '../../../shared/seats/seat-providers'
import {
  documentPictures,
  materialImagePath,
  readShownMaterial,
  seatPicture,
} from '../../materials/intake/material-files'
import { pictureTokens } from '../../materials/intake/picture-tokens'
import type { MaterialSource } from '../../materials/material-source'
import type { OutgoingPicture, PictureCandidate } from '../../materials/picture-plan-types'
import { planOutgoing } from '../../materials/pictures/picture-plan'
import { stripImageMetadata } from '../../materials/pictures/strip-metadata'
import { type ShownText, seatCoverage } from '../../materials/seat-text'
import { pictureModelAllowed } from '../../seats/pictures/picture-models'
import { seatReadsImagesDirectly, selectSeatPictures } from '../../seats/pictures/pictures'
import { runInSlices } from '../../tasks/steps'
import { seatMaterialBudgetTokens, seatPictureBudgetTokens } from '../../vendors/context-window'

type Providers = Readonly<Record<SeatSlot, SeatProvider>>

type StoredMaterial = { readonly id: string; readonly view: MaterialView; readonly text: ShownText }

type QuestionMaterials = {
  readonly nonce: string
  readonly directory: string
  materials: readonly MaterialView[]
  readonly providers: Providers
}

export function pairSeesImages(providers: Providers, single: boolean): boolean {
  return slotsOf(single).some((slot) => seatReadsImagesDirectly(providers[slot]))
}

export function sendsPictures(provider: SeatProvider): boolean {
  return seatReadsImagesDirectly(provider) && pictureModelAllowed(provider.vendor, provider.model)
}

/** Reads the record at each call, so that it follows added materials and a switched seat. */
export function liveMaterialSource(question: QuestionMaterials): Required<MaterialSource> {
  const view = (id: string) => question.materials.find((each) => each.id === id) ?? null
  return {
    nonce: question.nonce,
    view,
    text: (id) => readShownMaterial(question.directory, id),
    image: (id) => seatPicture(question.directory, id),
    pictures: (id) => {
      const found = view(id)
      if (found === null) return []
      return documentPictures(question.directory, found).map(({ label, path }) => ({ label, path }))
    },
    budgetTokens: (slot) => seatMaterialBudgetTokens(question.providers[slot].model),
    pictureBudgetTokens: (slot) => seatPictureBudgetTokens(question.providers[slot].model),
    picturesRefused: (slot, pictures) => {
      question.materials = question.materials.map((material) => {
        const refused = pictures.filter(({ id }) => id === material.id)
        return refused.length === 0 ? material : withoutPictures(material, slot, refused)
      })
    },
  }
}

/** The material as it is for a seat that got none of those pictures. */
function withoutPictures(
  material: MaterialView,
  slot: SeatSlot,
  refused: readonly Pick<PictureCandidate, 'label'>[],
): MaterialView {
  const isPicture = refused.some(({ label }) => label === null)
  const hasPictures = refused.some(({ label }) => label !== null)
  return {
    ...material,
    ...(isPicture && { imageSeats: { ...material.imageSeats, [slot]: withoutPicture(material) } }),
    ...(hasPictures && { pictureSeats: { ...material.pictureSeats, [slot]: 'text' } }),
  }
}

function withoutPicture({ chars }: MaterialView): 'text' | 'none' {
  return chars > 0 ? 'text' : 'none'
}

/** The materials as they are for a seat that takes the slot now and has seen none of them. */
export function newToSeat(materials: readonly MaterialView[], slot: SeatSlot): readonly MaterialView[] {
  return materials.map((material) => {
    if (material.imageSeats === undefined) return material
    const { [slot]: _, ...imageSeats } = material.imageSeats
    return { ...material, imageSeats }
  })
}

/** How many pictures each call of the seat carries, by the record of what it receives. */
export function picturesSentTo(slot: SeatSlot, materials: readonly MaterialView[]): number {
  return sumOf(materials, ({ imageSeats, pictureSeats }) => {
    const inside = pictureSeats?.[slot]
    return (imageSeats?.[slot] === 'image' ? 1 : 0) + (typeof inside === 'number' ? inside : 0)
  })
}

/** The views with what each seat receives of them. One whose text cannot be read stays as it is. */
export async function annotateMaterials(
  views: readonly MaterialView[],
  directory: string,
  providers: Providers,
  single: boolean,
): Promise<readonly MaterialView[]> {
  const perSlot = <Value>(valueFor: (provider: SeatProvider, slot: SeatSlot) => Value) =>
    Object.fromEntries(slotsOf(single).map((slot) => [slot, valueFor(providers[slot], slot)]))

  const materials = await withTexts(views, directory)
  const budgets = perSlot(({ model }) => seatMaterialBudgetTokens(model))
  const coverage = await runInSlices(seatCoverage(materials, budgets))
  const sent = await picturesSent(materials, directory, providers, single)
  const photos = new Set(
    materials.flatMap(({ id }) => (existsSync(materialImagePath(directory, id)) ? id : [])),
  )
  const latest = new Set([...photos].slice(-CHAT_PICTURE_LIMITS.maxPictures))
  const annotated = new Map<MaterialView, MaterialView>()
  for (const [index, { id, view, text }] of materials.entries()) {
    const seatChars = coverage[index] ?? {}
    annotated.set(view, {
      ...view,
      seatChars,
      truncated: Object.values(seatChars).some((shown) => shown < text.length),
      ...(photos.has(id) && {
        imageSeats: perSlot((provider, slot) => {
          // An earlier picture went with the calls of its time, or was not sent then either.
          if (!latest.has(id)) return view.imageSeats?.[slot] ?? withoutPicture(view)
          return sendsPictures(provider) ? 'image' : withoutPicture(view)
        }),
      }),
      ...(view.pictures !== undefined && {
        pictureSeats: perSlot(
          (_, slot) =>
            sent.get(slot)?.filter((each) => each.id === id && each.label !== null).length ?? 'text',
        ),
      }),
    })
  }
  return views.map((view) => annotated.get(view) ?? view)
}

/** What one call would carry, for each seat that sends pictures. Not worked out when no document has any. */
async function picturesSent(
  materials: readonly StoredMaterial[],
  directory: string,
  providers: Providers,
  single: boolean,
): Promise<ReadonlyMap<SeatSlot, readonly OutgoingPicture[]>> {
  const sent = new Map<SeatSlot, readonly OutgoingPicture[]>()
  if (materials.every(({ view }) => view.pictures === undefined)) return sent
  const primary = materials.flatMap(({ id, view: { title } }) => {
    const path = seatPicture(directory, id)
    return path === null ? [] : [{ id, title, label: null, path }]
  })
  const documents = materials.map(({ view }) => documentPictures(directory, view))
  const order = materials.map(({ id }) => id)
  for (const slot of slotsOf(single).filter((each) => sendsPictures(providers[each]))) {
    const budget = seatPictureBudgetTokens(providers[slot].model)
    sent.set(slot, await sentByPlan(selectSeatPictures(primary, documents, budget, pictureTokens), order))
  }
  return sent
}

/** None when the plan fails; the seat's own call meets that again and reports it. */
export async function sentByPlan(
  candidates: readonly PictureCandidate[],
  order: readonly string[],
): Promise<readonly OutgoingPicture[]> {
  try {
    return (await planOutgoing(candidates, { read: readFile, sanitize: stripImageMetadata, order })).chosen
  } catch {
    return []
  }
}

async function withTexts(views: readonly MaterialView[], directory: string) {
  const materials: StoredMaterial[] = []
  for (const view of views) {
    if (view.id === null) continue
    const text = await readShownMaterial(directory, view.id)
    if (text !== null) materials.push({ id: view.id, view, text })
  }
  return materials
}

function slotsOf(single: boolean): readonly SeatSlot[] {
  return single ? ['A'] : SEAT_SLOTS
}
