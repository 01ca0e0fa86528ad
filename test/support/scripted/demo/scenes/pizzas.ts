/*
 * Holds one question in English and Chinese with two opposed answers, where A's is refuted
 * outright and B's is preferred.
 */
import type { SceneIn } from '../scene'

/**
 * Both languages share the numbers, so change them together: 18 × 18 = 324 against 2 × 12 × 12 =
 * 288, and 324 / 288 = 1.125, the eighth that B's text and claim both state. A has no claims, only
 * the reason it fails.
 */
export const pizzas: SceneIn = {
  en: {
    question: 'Two 12-inch pizzas or one 18-inch?',
    A: {
      says: `Take the two 12-inch pizzas. Together they measure 24 inches, and the large one only 18.

You can also have two kinds of topping.`,
      claims: [],
      refuted: 'It compares the widths, although the areas count.',
    },
    B: {
      says: `The 18-inch one: you get an eighth more pizza.

What counts is the area, which grows with the square of the width: 18 × 18 = 324, against 2 × 12 × 12 = 288.

Two small ones are the better choice if you want two kinds of topping, or more crust.`,
      claims: [
        {
          text: 'An 18-inch pizza is an eighth larger than two of 12 inches: 324 against 288.',
          kind: 'calculation',
        },
      ],
      preferred: true,
    },
  },
  zh: {
    question: '两个 12 寸披萨，还是一个 18 寸的？',
    A: {
      says: `选两个 12 寸的。加起来是 24 寸，大的只有 18 寸。

而且可以点两种口味。`,
      claims: [],
      refuted: '比的是直径，而该比的是面积。',
    },
    B: {
      says: `选一个 18 寸的，能多吃到八分之一。

该比的是面积，而面积跟直径的平方成正比：18 × 18 = 324，2 × 12 × 12 = 288。

想要两种口味，或者喜欢吃饼边，就选两个小的。`,
      claims: [{ text: '一个 18 寸披萨比两个 12 寸的大八分之一：324 比 288。', kind: 'calculation' }],
      preferred: true,
    },
  },
}
