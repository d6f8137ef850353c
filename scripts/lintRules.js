import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import ts from 'typescript'

/** What only this project can know of its own code. */

const source = ts.transpile(readFileSync(new URL('../src/pageTable.ts', import.meta.url), 'utf8'), {
  module: ts.ModuleKind.ESNext,
})
const { pageTable } = await import(`data:text/javascript,${encodeURIComponent(source)}`)
const pages = new Set(pageTable.flatMap(([folder, rows]) => rows.map(([name]) => `${folder}/${name}`)))

/** A button that leads to a page that doesn't exist does nothing. */
const knownPages = {
  meta: { type: 'problem', messages: { unknown: 'There is no page "{{path}}" in src/pageTable.ts.' } },
  create(context) {
    const check = (node, text) => {
      const path = /^\/?((?:sub)?pages\/[\w/-]+\w)(?:\?.*)?$/.exec(text)?.[1]
      const isOther =
        ['ImportExpression', 'ImportDeclaration'].includes(node.parent.type) ||
        // Reports name pages as their readers know them.
        node.parent.callee?.name === 'usePageReport'
      if (path && !isOther && !pages.has(path)) context.report({ node, messageId: 'unknown', data: { path } })
    }
    return {
      Literal: (node) => typeof node.value === 'string' && check(node, node.value),
      TemplateElement: (node) => node.parent.quasis.length === 1 && check(node, node.value.cooked),
    }
  },
}

/** TypeScript files are camelCase, components and their folders kebab-case. */
const oneCase = {
  meta: { type: 'problem', messages: { wrong: '"{{name}}" should be {{wanted}}.' } },
  create(context) {
    const name = basename(context.filename)
    const isComponent = name.endsWith('.vue')
    const named = isComponent
      ? /^([a-z][a-z\d]*(-[a-z\d]+)*|App)\.vue$/
      : /^[a-z][a-zA-Z\d]*(\.[a-z]+)*\.m?[jt]s$/
    const isTestOfComponent = /\.test\.ts$/.test(name) && /^[a-z\d-]+\.test\.ts$/.test(name)
    return {
      Program(node) {
        if (named.test(name) || isTestOfComponent) return
        context.report({
          node,
          messageId: 'wrong',
          data: { name, wanted: isComponent ? 'kebab-case' : 'camelCase' },
        })
      },
    }
  },
}

export const projectRules = { rules: { 'known-pages': knownPages, 'one-case': oneCase } }
