import { useCallback, useState } from 'react'
import { TaskSlots } from '../../shared/basics/task-slots'

/** Runs each piece of work once all earlier ones have ended, however they ended. */
export function useInTurn(): <Result>(work: () => Promise<Result>) => Promise<Result> {
  const [queue] = useState(() => new TaskSlots(1))
  return useCallback((work) => queue.run(work), [queue])
}
