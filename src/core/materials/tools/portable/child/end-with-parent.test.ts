import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { scratchFolder } from '../../../../../../test/support/scratch-folder'
import { pdfrenderCommand } from '../ask-child'

test('a child that hangs does not outlive the process that started it', async () => {
  const folder = scratchFolder()
  const endless = join(folder, 'endless.pdf')
  execFileSync('mkfifo', [endless])
  const command = [...(pdfrenderCommand() ?? []), endless, folder, '72', '--max-pages', '1']
  const parent = spawn('/bin/sh', ['-c', '"$@" & wait', 'sh', ...command])
  parent.stdout.resume()
  parent.stderr.resume()
  // Opens once the child has begun its read, which then lasts as long as this end stays open.
  const writer = await open(endless, 'w')
  onTestFinished(() => writer.close())

  parent.kill('SIGKILL')
  // The child holds the parent's streams, so they close only with it.
  expect(await once(parent, 'close')).toEqual([null, 'SIGKILL'])
})
