/** What the user searches the question list for. The sidebar shows it, and the room empties it for a new question. */
import { create } from 'zustand'

export const useListSearch = create<string>(() => '')
