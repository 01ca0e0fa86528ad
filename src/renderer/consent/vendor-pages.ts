/** The vendors' public addresses that the window names or opens. Nobody has checked them from this build. */

export const PRIVACY_POLICY_PAGES = Object.freeze({
  anthropic: 'https://www.anthropic.com/legal/privacy',
  openai: 'https://openai.com/policies/privacy-policy/',
  moonshot: 'https://platform.moonshot.ai/docs/agreement/userprivacy',
  deepseek: 'https://cdn.deepseek.com/policies/en-US/deepseek-privacy-policy.html',
})

/** Where the requests go, and where the user gets a key. */
export const DEVELOPER_HOSTS = Object.freeze({
  deepseek: { endpoint: 'api.deepseek.com', platform: 'platform.deepseek.com' },
  moonshot: { endpoint: 'api.moonshot.ai', platform: 'platform.moonshot.ai' },
})
