/*
 * Signs users in and registers new ones, working on the accounts in `home.users`. Login and
 * registration both end in `createSession`, which hands out an access token, a refresh token and
 * the public part of the account. The client later trades the refresh token for a new access
 * token.
 */
import { randomUUID } from 'node:crypto'
import type { Hub } from './hub'
import { bodyOf, find, HubError, textOf } from './http'
import { issueToken, publicUser, readToken } from './sessions'
import type { Account } from './home/home'

export function auth({ api, publicApi, home }: Hub) {
  publicApi.get('/info', (call) =>
    call.json({
      name: home.name,
      hubId: home.hubId,
      version: home.version,
      port: portOf(call.req.url),
    }),
  )

  /** Finds an account by its user name or e-mail address. */
  const accountOf = (name: string) =>
    home.users.find(({ email, username }) =>
      [email, username].some(
        (identifier) => identifier.toLowerCase() === name.trim().toLowerCase(),
      ),
    )

  publicApi.post('/auth/login', async (call) => {
    const body = await bodyOf(call)
    const account = accountOf(textOf(body, 'email'))
    // An unknown name and a wrong password get the same answer, which doesn't tell which of them
    // was wrong.
    if (!account || account.password !== textOf(body, 'password')) {
      throw new HubError(401, 'Invalid email or password')
    }
    account.lastLogin = new Date().toISOString()
    return call.json(createSession(account))
  })

  publicApi.post('/auth/register', async (call) => {
    const body = await bodyOf(call)
    // A user name and an e-mail address stand in for each other: if the request has only one, the
    // account uses it for both.
    const username = typeof body.username === 'string' ? body.username : textOf(body, 'email')
    const name = typeof body.displayName === 'string' ? body.displayName : String(body.name ?? '')
    const password = textOf(body, 'password')
    if (password.length < 8) throw new HubError(400, 'Password must be at least 8 characters')
    const email = typeof body.email === 'string' ? body.email : username
    // Login accepts either identifier, so neither may match any identifier of an existing account.
    if (accountOf(username) || accountOf(email)) {
      throw new HubError(409, 'This user already exists')
    }
    const account: Account = {
      id: randomUUID(),
      username,
      name: name || username,
      email,
      password,
      role: 'resident',
    }
    home.users.push(account)
    return call.json(createSession(account), 201)
  })

  publicApi.post('/auth/refresh', async (call) => {
    const userId = readToken('refresh', textOf(await bodyOf(call), 'refreshToken'))
    if (!userId) throw new HubError(401, 'Please sign in')
    // Only the access token is new. The client goes on using its refresh token.
    return call.json({ accessToken: issueToken('access', find(home.users, userId, 'User').id) })
  })

  api.get('/auth/me', (call) => call.json(call.get('user')))
}

/**
 * The refresh token is issued for 90 days, which is 7,776,000 seconds.
 */
const createSession = (account: Account) => ({
  accessToken: issueToken('access', account.id),
  refreshToken: issueToken('refresh', account.id, 90 * 24 * 3600),
  user: publicUser(account),
})

/**
 * `URL` leaves the port empty when it is the default of the scheme. `Number` turns that into 0,
 * and 80 is used instead.
 */
const portOf = (url: string) => Number(new URL(url).port) || 80
