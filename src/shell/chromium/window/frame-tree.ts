/** The frames of one page, as the browser tells of them. */
import type { ShellFrame } from '../../shell'
import type { FrameInfo, FrameTreeInfo } from '../browser/protocol'

/** The browser tells no process ids. `routingId` is unique by itself, so one number does for all. */
const PROCESS_ID = 1

class Frame implements ShellFrame {
  readonly processId = PROCESS_ID
  readonly routingId: number
  readonly children = new Set<Frame>()
  url = ''
  detached = false

  constructor(
    readonly frameTreeNodeId: number,
    readonly parent: Frame | null,
  ) {
    this.routingId = frameTreeNodeId
    parent?.children.add(this)
  }

  get top(): Frame {
    return this.parent?.top ?? this
  }

  get framesInSubtree(): readonly Frame[] {
    return [this, ...[...this.children].flatMap((child) => child.framesInSubtree)]
  }
}

type FrameTree = {
  /** The same object for the page's whole life, also before the browser has told of it. */
  readonly main: ShellFrame
  frame(browserId: string | undefined): ShellFrame | null
  /** Takes a whole tree, and so every frame that no event has told of yet. */
  learn(tree: FrameTreeInfo): void
  attached(browserId: string, parentId: string): void
  /** A frame shows a new document; the frames of the old one are gone. */
  navigated(info: FrameInfo): ShellFrame
  /** The address changed, the document stayed. */
  movedWithin(browserId: string, url: string): void
  detached(browserId: string): void
}

export function createFrameTree(): FrameTree {
  const main = new Frame(1, null)
  const byId = new Map<string, Frame>()
  let lastNodeId = 1

  const find = ({ id, parentId }: Omit<FrameInfo, 'url'>): Frame => {
    const known = byId.get(id)
    if (known !== undefined) return known
    const parent = parentId === undefined ? undefined : byId.get(parentId)
    const frame = parent === undefined ? main : new Frame(++lastNodeId, parent)
    byId.set(id, frame)
    return frame
  }

  const remove = (frame: Frame) => {
    const gone = new Set(frame.framesInSubtree)
    for (const each of gone) each.detached = true
    for (const [id, each] of byId) if (gone.has(each)) byId.delete(id)
    frame.parent?.children.delete(frame)
  }

  const learn = ({ frame, childFrames }: FrameTreeInfo) => {
    find(frame).url = frame.url
    for (const child of childFrames ?? []) learn(child)
  }

  return {
    main,
    frame: (browserId) => (browserId === undefined ? null : (byId.get(browserId) ?? null)),
    learn,
    attached: (id, parentId) => {
      find({ id, parentId })
    },
    navigated(info) {
      const frame = find(info)
      for (const child of [...frame.children]) remove(child)
      frame.url = info.url
      return frame
    },
    movedWithin(browserId, url) {
      const frame = byId.get(browserId)
      if (frame !== undefined) frame.url = url
    },
    detached(browserId) {
      const frame = byId.get(browserId)
      if (frame !== undefined && frame !== main) remove(frame)
    },
  }
}
