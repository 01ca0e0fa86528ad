/** What the seats of a question receive of its materials: the port they read through, and the record of it. */
import { existsSync } from 'node:fs'
import type { MaterialView } from '../../../shared/question/materials'
import { SEAT_SLOTS, type SeatSlot } from '../../../shared/question/vocabulary'
import type { SeatProvider } from '../../../shared/seat-providers'
import { pictureModelAllowed } from '../../seats/pictures/picture-models'
import { seatReadsImagesDirectly } from '../../seats/pictures/pictures'
import { seatMaterialBudgetTokens, seatPictureBudgetTokens } from '../../seats/vendors/context-window'
import type { MaterialSource } from '../material-source'
import { seatCoverage } from '../seat-text'
import { documentPictures, materialImagePath, readMaterialSnapshot, seatPicture } from './material-files'

type Providers = Readonly<Record<SeatSlot, SeatProvider>>

export type QuestionMaterials = {
  readonly nonce: string
  readonly directory: string
  readonly materials: readonly MaterialView[]
  readonly providers: Providers
}

/**
 * Asks only whether a seat reads images, not whether its model is allowed them, so it can be true
 * where `sendsPictures` is false.
 */
export function pairSeesImages(providers: Providers, single: boolean): boolean {
  return slotsOf(single).some((slot) => seatReadsImagesDirectly(providers[slot]))
}

export function sendsPictures(provider: SeatProvider): boolean {
  return seatReadsImagesDirectly(provider) && pictureModelAllowed(provider.vendor, provider.model)
}

/** Reads the record at each call, so that it follows added materials and a switched seat. */
export function liveMaterialSource(question: QuestionMaterials): Required<MaterialSource> {
  const view = (id: string) => question.materials.find((each) => each.id === id) ?? null
  // The nonce is taken once, here; the functions below go back to `question` at each call.
  return {
    nonce: question.nonce,
    view,
    // Goes by the file alone and does not ask the record, so an id without a view can still give a
    // text.
    text: (id) => readMaterialSnapshot(question.directory, id),
    image: (id) => seatPicture(question.directory, id),
    // Needs the view, since a picture's file number is its label's place in `pictures`. If the
    // second of three files is gone, the first and third keep their own labels and paths.
    pictures: (id) => {
      const found = view(id)
      if (found === null) return []
      return documentPictures(question.directory, found).map(({ label, path }) => ({ label, path }))
    },
    budgetTokens: (slot) => seatMaterialBudgetTokens(question.providers[slot].model),
    pictureBudgetTokens: (slot) => seatPictureBudgetTokens(question.providers[slot].model),
  }
}

/** The views with what each seat receives of them. One whose text cannot be read stays as it is. */
export async function annotateMaterials(
  views: readonly MaterialView[],
  directory: string,
  providers: Providers,
  single: boolean,
): Promise<readonly MaterialView[]> {
  // With `single` the result has no key for B at all.
  const perSlot = <Value>(valueFor: (provider: SeatProvider) => Value) =>
    Object.fromEntries(slotsOf(single).map((slot) => [slot, valueFor(providers[slot])]))

  const materials = await withTexts(views, directory)
  // Coverage comes back by position in `materials`, which may be shorter than `views`, so its
  // index must not be used on `views`.
  const coverage = seatCoverage(
    materials,
    perSlot(({ model }) => seatMaterialBudgetTokens(model)),
  )
  // Keyed by the view object, as views that were not written share the id null.
  const annotated = new Map<MaterialView, MaterialView>()
  for (const [index, { id, view, text }] of materials.entries()) {
    const seatChars = coverage[index] ?? {}
    // `chars` counts the text read from the file, not the sentence stored in its place, so a photo
    // without text gives 'none'.
    const withoutPicture = view.chars > 0 ? 'text' : 'none'
    // `truncated` replaces the view's earlier value: with 60,000 characters, seats shown 60,000
    // and 40,000 make it true. Both sides count UTF-16 units. Where no picture file exists, an
    // `imageSeats` already in the view stays.
    annotated.set(view, {
      ...view,
      seatChars,
      truncated: Object.values(seatChars).some((shown) => shown < text.length),
      ...(existsSync(materialImagePath(directory, id)) && {
        imageSeats: perSlot((provider) => (sendsPictures(provider) ? 'image' : withoutPicture)),
      }),
      // No picture of a document leaves until the seats are given their picture tools.
      ...(view.pictures !== undefined && {
        pictureSeats: perSlot((provider) => (sendsPictures(provider) ? 0 : 'text')),
      }),
    })
  }
  // Keeps the number and order of the views; those left out above come back as the same objects.
  return views.map((view) => annotated.get(view) ?? view)
}

/**
 * Drops views without an id or a readable text. The texts are read one after another, and all are
 * held until the annotation is done.
 */
async function withTexts(views: readonly MaterialView[], directory: string) {
  const materials: { readonly id: string; readonly view: MaterialView; readonly text: string }[] = []
  for (const view of views) {
    if (view.id === null) continue
    const text = await readMaterialSnapshot(directory, view.id)
    if (text !== null) materials.push({ id: view.id, view, text })
  }
  return materials
}

function slotsOf(single: boolean): readonly SeatSlot[] {
  return single ? ['A'] : SEAT_SLOTS
}
