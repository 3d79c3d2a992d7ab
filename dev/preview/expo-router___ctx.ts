import './fonts'
import './network'
import './phoneScreen'

// The app's routes, plus the pages of `pages/` under `/preview/<name>`, which show single widgets.
// These pages have their own root layout, which needs no sign-in.
const routes = require.context('../../routes', true, /^(?!.*\+native-intent).*\.tsx$/)
const pages = require.context('./pages', false, /\.tsx$/)

const PREFIX = './preview/'
const FRAME = './_layout.tsx'

const isPreview = location.pathname.startsWith('/preview/')

export const ctx = Object.assign(
  (id: string): unknown => {
    if (id.startsWith(PREFIX)) return pages(`./${id.slice(PREFIX.length)}`)
    return isPreview && id === FRAME ? pages(FRAME) : routes(id)
  },
  {
    keys: () => [
      ...routes.keys(),
      ...pages
        .keys()
        .filter((id) => id !== FRAME)
        .map((id) => PREFIX + id.slice(2)),
    ],
    resolve: routes.resolve,
    id: routes.id,
  },
)
