/** A self-signed certificate for a test's TLS server. Node can read certificates but not make one. */
import { generateKeyPairSync, sign, X509Certificate } from 'node:crypto'

const TAG = Object.freeze({
  integer: 0x02,
  bits: 0x03,
  identifier: 0x06,
  text: 0x0c,
  time: 0x18,
  sequence: 0x30,
  set: 0x31,
})
const ECDSA_WITH_SHA256 = Buffer.from('2a8648ce3d040302', 'hex')
const COMMON_NAME = Buffer.from('550403', 'hex')
const DAY_MS = 86_400_000

/** Both in PEM. The certificate is good from yesterday until tomorrow. */
export function selfSignedCertificate(host: string): { readonly key: string; readonly cert: string } {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const algorithm = sequence(der(TAG.identifier, ECDSA_WITH_SHA256))
  const name = sequence(
    der(TAG.set, sequence(der(TAG.identifier, COMMON_NAME), der(TAG.text, Buffer.from(host)))),
  )
  const serial = der(TAG.integer, Buffer.of(1))
  const validity = sequence(time(Date.now() - DAY_MS), time(Date.now() + DAY_MS))
  const subjectKey = publicKey.export({ type: 'spki', format: 'der' })
  // The order of the fields is fixed by X.509. The name stands twice, as issuer before the
  // validity and as subject after it, which makes the certificate self-issued.
  const claims = sequence(serial, algorithm, name, validity, name, subjectKey)
  // The signature covers exactly these encoded bytes, so `claims` must go into the certificate
  // unchanged. The zero byte in front says that the bit string has no unused bits.
  const signature = der(TAG.bits, Buffer.of(0), sign('sha256', claims, privateKey))
  return {
    key: String(privateKey.export({ type: 'pkcs8', format: 'pem' })),
    cert: new X509Certificate(sequence(claims, algorithm, signature)).toString(),
  }
}

function time(at: number): Buffer {
  // Leaves digits and the closing Z, without fractions of a second: time 0 becomes
  // `19700101000000Z`.
  return der(TAG.time, Buffer.from(new Date(at).toISOString().replace(/[-:T]|\.\d+/g, '')))
}

function sequence(...parts: readonly Buffer[]): Buffer {
  return der(TAG.sequence, ...parts)
}

function der(tag: number, ...parts: readonly Buffer[]): Buffer {
  const content = Buffer.concat(parts)
  const size = content.length
  // Below 128 the length is a single byte; above, a first byte tells how many follow. 300 becomes
  // `82 01 2c`. Two bytes reach to 65,535.
  const length = size < 0x80 ? [size] : size < 0x100 ? [0x81, size] : [0x82, size >> 8, size & 0xff]
  return Buffer.concat([Buffer.of(tag, ...length), content])
}
