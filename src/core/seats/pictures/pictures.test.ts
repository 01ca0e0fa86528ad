import { expect, test } from 'vitest'
import { seatRequest } from '../../../../test/support/questions/seat-request'
import type { SeatPhase } from '../../../shared/question/vocabulary'
import type { SeatVendor } from '../../../shared/seats/seat-providers'
import type { MaterialSource } from '../../materials/material-source'
import type { PictureCandidate } from '../../materials/picture-plan-types'
import { pictureMaterials, seatImageReading, selectSeatPictures } from './pictures'

const seat = (vendor: SeatVendor, model = '') => ({ vendor, access: 'api', model }) as const

test.each([
  ['anthropic', '', 'direct'],
  ['openai', 'constructor', 'direct'],
  ['openai', 'deepseek-flash', 'unproven'],
  ['moonshot', '', 'unproven'],
  ['deepseek', '', 'none'],
  ['deepseek', 'deepseek-flash', 'unproven'],
] as const)('%s with the model %j reads pictures: %s', (vendor, model, reading) => {
  expect(seatImageReading(seat(vendor, model))).toBe(reading)
})

function pages(id: string, count: number): readonly PictureCandidate[] {
  return Array.from({ length: count }, (_, index) => {
    const label = `page ${index + 1}`
    return { id, title: id, label, path: `${id}/${index + 1}` }
  })
}
const image = (id: string): PictureCandidate => ({ id, title: id, label: null, path: id })
const paths = (pictures: readonly PictureCandidate[]) => pictures.map((picture) => picture.path)

test('the documents take turns until the call is full', () => {
  const chosen = selectSeatPictures([], [pages('M1', 15), pages('M2', 15)], 1_000, () => 1)
  expect(chosen).toHaveLength(20)
  expect(paths(chosen).slice(0, 4)).toEqual(['M1/1', 'M2/1', 'M1/2', 'M2/2'])
})

test('a document drops out at its first page over the budget, and the others go on', () => {
  const cost = (path: string) => (path === 'M1/2' ? 100 : 1)
  const chosen = selectSeatPictures([image('M3')], [pages('M1', 4), pages('M2', 3)], 50, cost)
  expect(paths(chosen)).toEqual(['M3', 'M1/1', 'M2/1', 'M2/2', 'M2/3'])
})

test('materials that are pictures all go, whatever the budget and the number', () => {
  const images = Array.from({ length: 25 }, (_, index) => image(`M${index + 1}`))
  expect(selectSeatPictures(images, [pages('M30', 2)], 1_000, () => 1)).toEqual(images)
  expect(selectSeatPictures(images.slice(0, 2), [pages('M30', 2)], 0, () => 1)).toHaveLength(2)
})

test('only a seat that reads pictures gets the pictures of its question', () => {
  const source: MaterialSource = {
    nonce: '0123456789ab',
    text: async () => null,
    view: () => null,
    image: (id) => (id === 'M2' ? 'M2.png' : null),
    pictures: (id) => (id === 'M1' ? [{ label: 'page 1', path: 'M1.p1.png' }] : []),
    pictureBudgetTokens: (slot) => (slot === 'A' ? 1 : 2),
  }
  const materials = [
    { id: 'M1', title: 'a.pdf' },
    { id: 'M2', title: 'b.png' },
  ]
  const candidates = (slot: 'A' | 'B', vendor: SeatVendor, phase: SeatPhase = 'initial', tier?: 'deep') =>
    pictureMaterials(
      seatRequest({ slot, phase }, { materials, ...(tier && { tier }) }),
      source,
      seat(vendor),
      () => 1,
    )
  const own = { id: 'M2', title: 'b.png', label: null, path: 'M2.png' }
  expect(candidates('A', 'openai')).toEqual([own])
  expect(candidates('B', 'openai')).toEqual([
    own,
    { id: 'M1', title: 'a.pdf', label: 'page 1', path: 'M1.p1.png' },
  ])
  expect(candidates('B', 'minimax')).toEqual([])
  expect(candidates('B', 'openai', 'cross_check')).toHaveLength(2)
  expect(candidates('B', 'openai', 'organize', 'deep')).toEqual([own])
  expect(candidates('B', 'openai', 'organize')).toEqual([])
})
