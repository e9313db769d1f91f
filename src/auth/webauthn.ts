/*
 * Translates between the sign-in service's JSON and the browser's passkey calls, in both
 * directions. Challenges, user ids and credential ids arrive as base64url texts and become bytes
 * just before navigator.credentials is called; the buffers in the answer become texts again before
 * anything is returned. Signing in and making a passkey share the conversion of credential lists
 * and of the credential's outer fields, and each adds the response buffers of its own kind. No
 * state is kept between calls.
 */
import { base64UrlToBytes, bytesToBase64Url } from './base64.ts'

/**
 * WebAuthn speaks in bytes, the sign-in service in JSON with base64url texts. Newer browsers convert between the two
 * themselves; tills run on older ones too.
 */

type JsonDescriptor = { id: string; type: 'public-key'; transports?: AuthenticatorTransport[] }

export type RequestOptionsJson = Omit<
  PublicKeyCredentialRequestOptions,
  'challenge' | 'allowCredentials' | 'extensions'
> & { challenge: string; allowCredentials?: JsonDescriptor[] }

export type CreationOptionsJson = Omit<
  PublicKeyCredentialCreationOptions,
  'challenge' | 'user' | 'excludeCredentials' | 'extensions'
> & {
  challenge: string
  user: { id: string; name: string; displayName: string }
  excludeCredentials?: JsonDescriptor[]
}

/**
 * An absent list becomes an empty one: when signing in, that leaves the choice to the passkeys the
 * device can discover; when creating, it rules none out.
 */
const descriptors = (list: JsonDescriptor[] | undefined): PublicKeyCredentialDescriptor[] =>
  (list ?? []).map((credential) => ({ ...credential, id: base64UrlToBytes(credential.id) }))

/** Asks for a passkey of this device, or one nearby; null when none was chosen. */
export async function getAssertion(options: RequestOptionsJson): Promise<object | null> {
  // If the person cancels or the time runs out, the browser rejects with NotAllowedError. Nothing
  // here catches it, so the caller has to.
  const credential = await navigator.credentials.get({
    publicKey: {
      ...options,
      challenge: base64UrlToBytes(options.challenge),
      allowCredentials: descriptors(options.allowCredentials),
    },
  })
  if (!credential) return null
  // The raw response is split off because its ArrayBuffers would turn into {} in JSON; it is
  // rebuilt below as texts.
  const { response, ...rest } = credentialJson(credential as PublicKeyCredential)
  const { clientDataJSON, authenticatorData, signature, userHandle } =
    response as AuthenticatorAssertionResponse
  return {
    ...rest,
    response: {
      clientDataJSON: bytesToBase64Url(clientDataJSON),
      authenticatorData: bytesToBase64Url(authenticatorData),
      signature: bytesToBase64Url(signature),
      ...(userHandle && { userHandle: bytesToBase64Url(userHandle) }),
    },
  }
}

/** Makes a passkey; null when none was made. */
export async function createCredential(
  options: CreationOptionsJson,
): Promise<{ id: string; json: object } | null> {
  const credential = await navigator.credentials.create({
    publicKey: {
      ...options,
      challenge: base64UrlToBytes(options.challenge),
      user: { ...options.user, id: base64UrlToBytes(options.user.id) },
      excludeCredentials: descriptors(options.excludeCredentials),
    },
  })
  if (!credential) return null
  const { response, ...rest } = credentialJson(credential as PublicKeyCredential)
  const made = response as AuthenticatorAttestationResponse
  // Older browsers lack these getters, so each is tested before it is called. This one may also
  // return null for an algorithm the browser cannot express, so its result is tested too.
  const publicKey = made.getPublicKey?.()
  const json = {
    ...rest,
    response: {
      clientDataJSON: bytesToBase64Url(made.clientDataJSON),
      attestationObject: bytesToBase64Url(made.attestationObject),
      transports: made.getTransports?.() ?? [],
      ...(made.getAuthenticatorData && { authenticatorData: bytesToBase64Url(made.getAuthenticatorData()) }),
      ...(made.getPublicKeyAlgorithm && { publicKeyAlgorithm: made.getPublicKeyAlgorithm() }),
      ...(publicKey && { publicKey: bytesToBase64Url(publicKey) }),
    },
  }
  return { id: credential.id, json }
}

/**
 * Here `response` is still the browser's live object; both callers take it out and put a converted
 * one in its place.
 */
const credentialJson = (credential: PublicKeyCredential) => ({
  id: credential.id,
  rawId: bytesToBase64Url(credential.rawId),
  type: credential.type,
  authenticatorAttachment: credential.authenticatorAttachment,
  clientExtensionResults: credential.getClientExtensionResults(),
  response: credential.response,
})
