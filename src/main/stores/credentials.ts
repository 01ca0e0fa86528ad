/**
 * The user's API keys, each encrypted for this user on this machine. The store remembers nothing: a key is
 * in clear only while the call that asked for it runs.
 */
import { renameSync } from 'node:fs'
import { asideNameOf } from '../../core/files/aside-name'
import { writeFileAtomicSync } from '../../core/files/atomic-write'
import { readTextIfExistsSync } from '../../core/files/read-text'
import { isRecord } from '../../shared/basics/is-record'
import { ownValue } from '../../shared/basics/own-value'
import { parseJson } from '../../shared/basics/parse-json'
import { tableOf } from '../../shared/basics/tables'
import { KEY_NAMES, type KeyName } from '../../shared/ipc/limits'
import type { ShellEncryption } from '../../shell/shell'

export const KEYS_FILE = 'credentials.enc.json'

/** From provider name to the Base64 form of the encrypted key. */
type EncryptedKeys = Readonly<Record<string, string>>

export class CredentialStore {
  constructor(
    private readonly path: string,
    private readonly encryption: ShellEncryption,
    private readonly now: () => Date = () => new Date(),
  ) {}

  /** Awaited before `set` and `get`, it has the system ask the user beforehand, if it must. */
  unlock(): Promise<void> {
    return this.encryption.unlock()
  }

  /** Which keys are stored; whether they still decrypt is not tried. */
  status(): Readonly<Record<KeyName, boolean>> {
    const keys = this.read()
    return tableOf(KEY_NAMES, (name) => Boolean(ownValue(keys, name)))
  }

  set(provider: string, value: string): void {
    // Before the file is read: reading moves a damaged file aside, and a call that can store nothing leaves it.
    if (!this.encryption.isAvailable()) throw new Error('OS credential encryption is unavailable')
    const encrypted = Buffer.from(this.encryption.encrypt(value)).toString('base64')
    this.write({ ...this.read(), [provider]: encrypted })
  }

  /** The key in clear, or null when none is stored. Throws when the stored one does not decrypt. */
  get(provider: string): string | null {
    const encrypted = ownValue(this.read(), provider)
    return encrypted ? this.encryption.decrypt(Buffer.from(encrypted, 'base64')) : null
  }

  clear(provider: string): void {
    const { [provider]: _cleared, ...kept } = this.read()
    this.write(kept)
  }

  read(): EncryptedKeys {
    const text = readTextIfExistsSync(this.path)
    if (text === null) return {}
    const content = parseJson(text)
    return isEncryptedKeys(content) ? content : this.setAside()
  }

  /** Moves a damaged file to a name of its own, where nothing overwrites it, and starts an empty store. */
  setAside(): EncryptedKeys {
    try {
      renameSync(this.path, asideNameOf(this.path, this.now()))
    } catch {
      throw new Error('CredentialStoreInvalid')
    }
    return {}
  }

  write(keys: EncryptedKeys): void {
    writeFileAtomicSync(this.path, `${JSON.stringify(keys, null, 2)}\n`)
  }
}

function isEncryptedKeys(content: unknown): content is EncryptedKeys {
  return isRecord(content) && Object.values(content).every((value) => typeof value === 'string')
}
