/*
 * Manages the accounts in `home.users`, their pictures and the temporary access for installers.
 * Routes with an id in the path mostly find their account through `ownAccount`, which lets users
 * reach their own and administrators any. Accounts leave the hub through `toResponse`, so the
 * stored password stays out of the normal answers. Two rules hold across the routes: usernames and
 * e-mail addresses of new users must be free, and the last administrator can be neither demoted
 * nor deleted.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import type { UserRole } from '@/core/user'
import type { AccountRecord } from '@/organiser/account/types'
import type { HubUser } from '@/settings/users/types'
import type { Account } from '../home/home'
import { pictureOfAccount } from '../home/pictures'
import { allow, bodyOf, find, HubError, numberIn, textOf, type RequestContext } from '../http'
import type { Hub } from '../hub'
import { addAuditEntry } from './audit'

const ROLES: UserRole[] = ['admin', 'resident', 'guest', 'service', 'installer']
const IMAGE_BYTES = 10 * 1024 ** 2

/** The user accounts. Users can change their own account, administrators can change all of them. */
export function users({ api, files, home, after }: Hub) {
  const userPictures = home.userPictures

  // Picks the fields one by one, so a new field of `Account` stays private until it is added here.
  const toResponse = ({ id, username, name, email, role, preferences = {} }: Account): HubUser => ({
    id,
    username,
    fullName: name,
    email,
    role,
    imageUrl: pictureOfAccount(home, id) ? `/api/users/${id}/image` : null,
    preferences,
  })
  const accountOf = (call: RequestContext) => find(home.users, call.req.param('id') ?? '', 'User')
  /**
   * Returns the account whose id is in the path. Only administrators may request the account of
   * another user.
   */
  function ownAccount(call: RequestContext): Account {
    const account = accountOf(call)
    // `allow` without roles demands an administrator, and it is skipped when the caller asks for
    // their own account.
    if (call.get('user')?.id !== account.id) allow(call)
    return account
  }

  api.get('/users', (call) => {
    allow(call, 'resident', 'installer')
    return call.json(home.users.map(toResponse))
  })
  api.post('/users', async (call) => {
    allow(call)
    const body = await bodyOf(call)
    const username = textOf(body, 'username').trim()
    const email = typeof body.email === 'string' ? body.email.trim() : ''
    // Compares with both usernames and e-mail addresses, so nobody can take another user's address
    // as a username. A blank value never counts as taken, because several accounts, such as those
    // of installers, can be without an address.
    const isTaken = (name: string) =>
      home.users.some((user) => name && [user.username, user.email].includes(name))
    if (isTaken(username) || isTaken(email)) throw new HubError(409, 'This user already exists')
    const account: Account = {
      id: randomUUID(),
      username,
      name: textOf(body, 'displayName').trim(),
      email,
      role: roleOf(body.role),
      // The sign-in refuses an empty password, so the new user can't sign in until a password is
      // set.
      password: body.password === undefined ? '' : passwordOf(body.password),
    }
    home.users.push(account)
    addAuditEntry(home, call, 'user_created', `Added ${account.name}`)
    return call.json(toResponse(account), 201)
  })

  /** Returns null for wall panels, since they have no user account. */
  api.get('/users/me', (call) => {
    const account = home.users.find(({ id }) => id === call.get('user')?.id)
    if (!account) return call.json(null)
    const { name, phone = '', bio = '', createdAt, lastLogin } = account
    return call.json({
      ...toResponse(account),
      name,
      phone,
      bio,
      createdAt,
      lastLogin,
    } satisfies AccountRecord)
  })
  api.get('/users/:id', (call) => call.json(toResponse(ownAccount(call))))
  api.put('/users/:id', async (call) => {
    const account = ownAccount(call)
    const body = await bodyOf(call)
    // Fields that are absent from the body keep their value, so a client can send just what
    // changed.
    if ('full_name' in body) account.name = textOf(body, 'full_name').trim()
    if (typeof body.email === 'string') account.email = body.email.trim()
    for (const name of ['phone', 'bio'] as const) {
      if (typeof body[name] === 'string') account[name] = body[name].trim()
    }
    // The type of null is also `object`, so null resets the preferences to an empty object.
    // Otherwise the sent object replaces the old one completely, without merging.
    if (typeof body.preferences === 'object')
      account.preferences = (body.preferences ?? {}) as Account['preferences']
    if ('role' in body) {
      // Needed in addition to `ownAccount`, which also admits users to their own account. Without
      // it, a resident could become an administrator.
      allow(call)
      const role = roleOf(body.role)
      // With a single administrator, changing that account to resident gives 409. Changing a guest
      // to resident passes, since the administrator is found among the other accounts.
      if (role !== 'admin') requireOtherAdmin(account)
      account.role = role
    }
    addAuditEntry(home, call, 'user_updated', `Changed the account of ${account.name}`)
    return call.json(toResponse(account))
  })
  api.put('/users/:id/password', async (call) => {
    const account = ownAccount(call)
    account.password = passwordOf((await bodyOf(call)).password)
    return call.json({ success: true })
  })
  api.delete('/users/:id', (call) => {
    allow(call)
    const account = accountOf(call)
    if (account.id === call.get('user')?.id) throw new HubError(409, 'You cannot delete yourself')
    requireOtherAdmin(account)
    // Removes the account in place, so references to the `home.users` array held elsewhere stay
    // valid.
    home.users.splice(home.users.indexOf(account), 1)
    addAuditEntry(home, call, 'user_deleted', `Deleted the account of ${account.name}`)
    return call.json({ success: true })
  })

  api.post('/users/:id/image', async (call) => {
    const { id } = ownAccount(call)
    const { image } = await call.req.parseBody()
    if (!(image instanceof File)) throw new HubError(400, 'image is required')
    if (!image.type.startsWith('image/')) throw new HubError(415, 'This is not a picture')
    if (image.size > IMAGE_BYTES) throw new HubError(413, 'This picture is too large')
    userPictures.set(id, image)
    // The time in the query makes the address new after each upload, so the browser loads the new
    // picture at once.
    return call.json({ imageUrl: `/api/users/${id}/image?${Date.now()}` })
  })
  api.delete('/users/:id/image', (call) => {
    // Stores null instead of deleting the key, so the map can tell a removed picture from one that
    // was never uploaded.
    userPictures.set(ownAccount(call).id, null)
    return call.json({ success: true })
  })
  files.get('/users/:id/image', async (call) => {
    const picture = pictureOfAccount(home, call.req.param('id'))
    if (!picture) throw new HubError(404, 'There is no picture')
    // `toResponse` gives the address without a changing part, so `no-cache` makes browsers ask
    // again before they reuse a stored picture.
    return call.body(await picture.arrayBuffer(), 200, {
      'Content-Type': picture.type,
      'Content-Security-Policy': 'sandbox',
      'Cache-Control': 'no-cache',
    })
  })

  api.post('/auth/installer-token', async (call) => {
    allow(call)
    // At most 10,080 minutes, which is seven days.
    const minutes = numberIn(await bodyOf(call), 'durationMinutes', 1, 7 * 24 * 60)
    const isTaken = (name: string) => home.users.some(({ username }) => username === name)
    let number = 1
    // Takes the lowest free number: with `installer-1` and `installer-3` present, the next is
    // `installer-2`. Numbers become free again when an access ends.
    while (isTaken(`installer-${number}`)) number++
    const account: Account = {
      id: randomUUID(),
      username: `installer-${number}`,
      name: `Installer ${number}`,
      email: '',
      role: 'installer',
      password: randomBytes(9).toString('base64url'),
    }
    home.users.push(account)
    after(minutes * 60_000, () => {
      // The account may have been deleted before the time is up. Then `indexOf` would return -1,
      // and `splice(-1, 1)` would remove the last user in the list instead.
      if (home.users.includes(account)) home.users.splice(home.users.indexOf(account), 1)
    })
    addAuditEntry(
      home,
      call,
      'installer_access_created',
      `Lent an installer access for ${minutes} min`,
    )
    // The generated password, 12 characters from 9 random bytes, is handed over here because
    // `toResponse` doesn't include it.
    return call.json({ username: account.username, password: account.password }, 201)
  })

  function requireOtherAdmin(account: Account) {
    // Leaves out the account in question by identity, so the count shows who would remain after
    // the change.
    const otherAdmins = home.users.filter((user) => user !== account && user.role === 'admin')
    if (otherAdmins.length === 0) throw new HubError(409, 'The home needs an administrator')
  }
}

function roleOf(value: unknown): UserRole {
  // Searching the list both checks the value and gives it the type `UserRole`. A missing role is
  // refused like an unknown one.
  const role = ROLES.find((name) => name === value)
  if (!role) throw new HubError(400, `role must be one of ${ROLES.join(', ')}`)
  return role
}

function passwordOf(value: unknown): string {
  // The value is neither trimmed nor converted, so spaces count towards the 8 characters and a
  // number is refused.
  if (typeof value === 'string' && value.length >= 8) return value
  throw new HubError(400, 'Password must be at least 8 characters')
}
