/** The attached files of a send, and their preview before it. */
import type { MaterialView } from '../../../shared/question/materials'
import { isDiskFull } from '../../files/disk-full'
import { inspectMaterials } from '../../materials/intake/inspect-materials'
import { materialsRefused, readMaterials, unwrittenView } from '../../materials/intake/read-materials'
import type { MaterialInput } from '../../materials/intake/reading'
import { writtenLength } from '../../materials/material-reading'
import type { QuestionFacts } from './live/live-question'
import { annotateMaterials, pairSeesImages } from './seat-materials'
import { NOT_SAVED, type ServiceCore } from './service-core'

type Receiver = Pick<
  QuestionFacts,
  'questionId' | 'directory' | 'tier' | 'providers' | 'materials' | 'materialCount'
>

/**
 * Writes the files into the question's folder, all or none; throws the refusal of a batch. Answers all materials
 * of the question with them, which the caller takes into its record.
 */
export async function takeMaterials(
  service: ServiceCore,
  { questionId, directory, tier, providers, materials, materialCount }: Receiver,
  inputs: readonly MaterialInput[],
  questionVersion: number,
) {
  const single = tier === 'single'
  const cache = service.materialCache.scope()
  const reading = readMaterials(inputs, {
    directory,
    questionVersion,
    nextIndex: materialCount,
    allOrNothing: true,
    seesImages: pairSeesImages(providers, single),
    cache,
    ...readingMeans(service),
    assertActive: () => service.assertAvailable(questionId),
  })
  const { views, accepted } = await reading.catch((cause: unknown) => {
    throw isDiskFull(cause) ? new Error(NOT_SAVED, { cause }) : cause
  })
  const refusal = materialsRefused(views)
  if (refusal !== null) throw refusal
  return {
    accepted,
    materials: await annotateMaterials([...materials, ...views], directory, providers, single),
    /** For when the send is saved; until then a retry finds the readings in the cache. */
    forgetReadings: () => cache.discardUsed(),
  }
}

/** Reads files into the cache for the send that follows. Writes nothing. */
export async function prepareMaterials(
  service: ServiceCore,
  inputs: readonly MaterialInput[],
): Promise<{ readonly materials: readonly MaterialView[] }> {
  service.assertServing()
  const inspections = await inspectMaterials(inputs, {
    questionVersion: 0,
    seesImages: true,
    cache: service.materialCache,
    ...readingMeans(service),
  })
  return {
    materials: inspections.map((each) =>
      each.status === 'rejected'
        ? each.view
        : { ...unwrittenView(each, 0), chars: writtenLength(each.reading) },
    ),
  }
}

function readingMeans({ now, deps }: ServiceCore) {
  return { now, extract: deps.extract, tools: deps.readerTools }
}
