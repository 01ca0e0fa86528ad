/** A draft's files as the room's components see them, and the drops that bring more. */
import { type DragEvent, useState } from 'react'
import { useStore } from 'zustand'
import { pathForFile } from '../../state/bridge'
import type { Attachments } from './attachments'
import { droppedFiles } from './screening'

export function useChatMaterials(attachments: Attachments) {
  const { previews, dropNote } = useStore(attachments.store)
  const states = [...previews.values()].map(({ state }) => state)
  // A refused file comes first, since it waits for the user.
  const blockedBy = (['rejected', 'reading'] as const).find((state) => states.includes(state))
  return { previews, dropNote, blockedBy }
}

/** While it is not `open` a drop is declined, but still kept from the browser, which would open the file. */
export function useFileDrop(attachments: Attachments, open: boolean) {
  const [dropping, setDropping] = useState(false)
  const dragProps = {
    onDragOver(event: DragEvent) {
      event.preventDefault()
      event.dataTransfer.dropEffect = open ? 'copy' : 'none'
      setDropping(open)
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setDropping(false)
    },
    onDrop(event: DragEvent) {
      event.preventDefault()
      setDropping(false)
      if (open) attachments.drop(droppedFiles(event.dataTransfer, pathForFile))
    },
  }
  return { dropping, dragProps }
}
