import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { sampleView } from '../../../../test/support/questions/question-run'
import { storyIn } from '../../../../test/support/scripted/story'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import { ChatLinkScope } from '../../state/question/link-scope'
import { ChatProse } from '../prose/chat-prose'
import { ChatLink, ChatProseLink } from './chat-link'

const main = bridgeUnderTest()

it('has the main process open the page and never navigates, even when that is refused', () => {
  main.fail('shell.open')
  render(<ChatLink url="https://Pumps.example">page</ChatLink>)
  const link = screen.getByRole('link')
  expect(fireEvent.click(link)).toBe(false)
  expect(fireEvent(link, new MouseEvent('auxclick', { button: 1, bubbles: true, cancelable: true }))).toBe(
    false,
  )
  expect(main.sent('shell.open')).toEqual([
    { url: 'https://pumps.example/' },
    { url: 'https://pumps.example/' },
  ])
})

it.each(['javascript:alert(1)', 'file:///etc/passwd', 'pumps.example'])('draws %s as no link', (url) => {
  expect(render(<ChatLink url={url}>page</ChatLink>).container.innerHTML).toBe('page')
})

it("links a model's words only to a page that the question fetched", async () => {
  const [trial, prices] = storyIn('en').pages
  const view = await sampleView({ staging: { pages: true }, pages: { [prices.url]: { status: 'timeout' } } })
  const { container } = render(
    <ChatLinkScope view={view}>
      {['S1', 'S2', prices.url, 'https://other.example/'].map((target, place) => (
        <ChatProseLink key={target} label={String(place)} target={target} entity />
      ))}
    </ChatLinkScope>,
  )
  expect(container.textContent).toBe('0123')
  expect(screen.getAllByRole('link').map((link) => link.getAttribute('href'))).toEqual([trial.url])
})

it('tells the host that a link opens where its text names another one, and holds no second link', async () => {
  const [{ url }, other] = storyIn('en').pages
  const view = await sampleView({ staging: { pages: true } })
  const text = `See [**${other.url}** and more](${url}), [the trial](${url})\n\nor ${url}.`
  const { container } = render(
    <ChatLinkScope view={view}>
      <ChatProse text={text} />
    </ChatLinkScope>,
  )
  expect(container.textContent).toBe(`See ${other.url} and more (${new URL(url).host}), the trialor ${url}.`)
  expect(screen.getAllByRole('link').map((link) => link.getAttribute('href'))).toEqual([url, url, url])
})
