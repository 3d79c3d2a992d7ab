/* global __dirname */
// Some functions look up the app's language by themselves (`labelOf`, `scaleLabel`, `i18n.t`). If a
// component calls them while it renders, React Compiler caches the text, which then stays the same
// when the language changes. This rule finds such calls, also through other functions.
const fs = require('node:fs')
const path = require('node:path')
const ts = require('typescript')

const ROOT = path.join(__dirname, '../..')
/** Imports whose values can change without a render: the language and the list of categories. */
const SOURCES = new Set(['i18n', 'getCategories'])

/** The functions of a module by name, and where its imports come from. */
const modules = new Map()
function moduleAt(file) {
  if (modules.has(file)) return modules.get(file)
  const functions = new Map()
  const imports = new Map()
  const text = fs.readFileSync(file, 'utf8')
  ts.createSourceFile(file, text, ts.ScriptTarget.Latest, true).forEachChild((node) => {
    if (ts.isFunctionDeclaration(node) && node.name) functions.set(node.name.text, node)
    if (ts.isVariableStatement(node)) {
      for (const { name, initializer } of node.declarationList.declarations) {
        if (initializer && ts.isArrowFunction(initializer)) functions.set(name.text, initializer)
      }
    }
    const names = ts.isImportDeclaration(node) && node.importClause?.namedBindings
    if (names && ts.isNamedImports(names)) {
      for (const { name, propertyName } of names.elements) {
        imports.set(name.text, {
          from: node.moduleSpecifier.text,
          name: (propertyName ?? name).text,
        })
      }
    }
  })
  modules.set(file, { functions, imports })
  return modules.get(file)
}

function fileOf(specifier) {
  if (!specifier.startsWith('@/')) return undefined
  const base = path.join(ROOT, specifier.slice(2))
  return [`${base}.ts`, `${base}.tsx`].find((file) => fs.existsSync(file))
}

/** By file and function: whether the function's result depends on the language. */
const answers = new Map()
function readsLanguage(file, name) {
  const key = `${file} ${name}`
  if (answers.has(key)) return answers.get(key)
  // Ends the recursion if functions call each other.
  answers.set(key, false)
  const { functions, imports } = moduleAt(file)
  const body = functions.get(name)
  const visit = (node) => {
    if (!ts.isIdentifier(node)) return ts.forEachChild(node, visit) ?? false
    if (SOURCES.has(node.text)) return true
    if (node.text !== name && functions.has(node.text)) return readsLanguage(file, node.text)
    return isLive(imports.get(node.text))
  }
  answers.set(key, !!body && visit(body))
  return answers.get(key)
}

function isLive(imported) {
  if (!imported) return false
  if (SOURCES.has(imported.name)) return true
  // Hooks re-render their component when the language changes.
  if (/^use[A-Z]/.test(imported.name)) return false
  const file = fileOf(imported.from)
  return !!file && readsLanguage(file, imported.name)
}

const ITERATIONS = /^(?:map|flatMap|filter|find|some|every|reduce|sort|toSorted)$/

/** Whether a call runs while a component or a hook renders, not in a handler or an effect. */
function isDrawing(node) {
  let inner = node
  while (inner && !/Function/.test(inner.type)) inner = inner.parent
  if (!inner) return false
  const { parent } = inner
  const isPassedOn =
    parent.type === 'CallExpression' && ITERATIONS.test(parent.callee.property?.name ?? '')
  if (isPassedOn) return isDrawing(parent)
  const name = inner.id?.name ?? (parent.type === 'VariableDeclarator' ? parent.id.name : undefined)
  return /^(?:[A-Z]|use[A-Z])/.test(name ?? '')
}

/** @type {import("eslint").Rule.RuleModule} */
module.exports = {
  meta: {
    type: 'problem',
    schema: [],
    messages: {
      stale:
        '`{{name}}` looks up the language by itself. Components must call it through `useLiveText({{name}})`.',
      translate:
        'Components must use `useTranslation`: texts of `i18n` stay the same when the language changes.',
    },
  },
  create(context) {
    const imports = new Map()
    return {
      ImportSpecifier({ local, imported, parent }) {
        imports.set(local.name, { from: parent.source.value, name: imported.name })
      },
      CallExpression(node) {
        const { callee } = node
        const name = callee.type === 'MemberExpression' ? callee.object.name : callee.name
        if (!isLive(imports.get(name)) || !isDrawing(node)) return
        context.report({ node, messageId: name === 'i18n' ? 'translate' : 'stale', data: { name } })
      },
    }
  },
}
