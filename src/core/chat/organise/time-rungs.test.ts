import { expect, test } from 'vitest'
import { bakerySnapshot } from '../../../../test/support/questions/organiser-desk'
import { base } from '../prompts/requests/base'
import { budgetFor } from '../runner/budget'
import { adaptRequest, RUNG_LINES } from './time-rungs'

test.each([
  ['deep', 'initial', 0, 16, 8, 'The task.'],
  ['deep', 'initial', 1, 16, 8, RUNG_LINES[1]],
  ['deep', 'cross_check', 2, 12, 6, RUNG_LINES[2]],
  ['deep', 'organize', 2, 16, 8, RUNG_LINES[2]],
  ['deep', 'respond', 5, 5, 3, `${RUNG_LINES[3]} (window 6)`],
  ['quick', 'cross_check', 2, 3, 2, RUNG_LINES[2]],
  ['quick', 'cross_check', 3, 1, 3, RUNG_LINES[3]],
  ['single', 'initial', 2, 3, 0, RUNG_LINES[2]],
] as const)(
  '%s %s at rung %i asks for at most %i claims and %i issues',
  (tier, phase, rung, maxClaims, maxIssues, line) => {
    const adapted = adaptRequest(
      base(bakerySnapshot(tier), 'A', phase, budgetFor(tier), [], ['The task.']),
      rung,
    )
    expect(adapted.limits).toMatchObject({ maxClaims, maxIssues })
    expect(adapted.instructions.at(-1)).toBe(line)
  },
)
