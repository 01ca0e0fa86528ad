import { useCallback, useRef } from 'react'

/** Runs each piece of work once all earlier ones have ended, however they ended. */
export function useInTurn(): <Result>(work: () => Promise<Result>) => Promise<Result> {
  const last = useRef<Promise<unknown>>(Promise.resolve())
  return useCallback((work) => {
    const result = last.current.then(work, work)
    last.current = result
    return result
  }, [])
}
