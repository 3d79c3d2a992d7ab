import { Hono } from 'hono'

import type { Backend } from '../server'

import { accountRoutes } from './accountRoutes'
import { adminRoutes } from './admin'
import { authErrorResponse } from './authError'
import { signInRoutes } from './signInRoutes'

/** The auth service: what the client's `auth` calls reach under `/auth/v1`. */
export function authRoutes(backend: Backend): Hono {
  const routes = new Hono()
  routes.onError(authErrorResponse)
  routes.route('/admin', adminRoutes(backend))
  routes.route('/', signInRoutes(backend))
  routes.route('/', accountRoutes(backend))
  return routes
}
