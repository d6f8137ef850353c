import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import ts from 'typescript'
import { ownElements } from './ownElements.js'

/** ESLint rules for this project. */

const source = ts.transpile(readFileSync(new URL('../src/pageTable.ts', import.meta.url), 'utf8'), {
  module: ts.ModuleKind.ESNext,
})
const { pageTable } = await import(`data:text/javascript,${encodeURIComponent(source)}`)
const pages = new Set(pageTable.flatMap(([folder, rows]) => rows.map(([name]) => `${folder}/${name}`)))

/** Reports links to unknown pages, which would do nothing. */
const knownPages = {
  meta: { type: 'problem', messages: { unknown: 'There is no page "{{path}}" in src/pageTable.ts.' } },
  create(context) {
    const check = (node, text) => {
      const path = /^\/?((?:sub)?pages\/[\w/-]+\w)(?:\?.*)?$/.exec(text)?.[1]
      const isOther =
        ['ImportExpression', 'ImportDeclaration'].includes(node.parent.type) ||
        // `usePageReport` uses the names of the usage statistics, which may differ.
        node.parent.callee?.name === 'usePageReport'
      if (path && !isOther && !pages.has(path)) context.report({ node, messageId: 'unknown', data: { path } })
    }
    return {
      Literal: (node) => typeof node.value === 'string' && check(node, node.value),
      TemplateElement: (node) => node.parent.quasis.length === 1 && check(node, node.value.cooked),
    }
  },
}

/** Names of TypeScript files are in camelCase, those of components and their folders in kebab-case. */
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

/** Imports are sorted: packages first, then "@/", "../" and "./", each alphabetically. */
function placeOf({ source }) {
  const path = source.value.toLowerCase()
  return (path.startsWith('.') ? 2 : path.startsWith('@/') ? 1 : 0) + path
}
const byPlace = (one, other) => (placeOf(one) < placeOf(other) ? -1 : Number(placeOf(one) > placeOf(other)))

const importsInOrder = {
  meta: {
    type: 'suggestion',
    fixable: 'code',
    messages: { order: 'Imports are sorted by what they name. `eslint --fix` does it.' },
  },
  create: (context) => ({
    Program({ body }) {
      const { sourceCode } = context
      // Imports for side effects stay in their place.
      const imports = body.filter(({ type, specifiers }) => type === 'ImportDeclaration' && specifiers.length)
      const sorted = imports.toSorted(byPlace)
      const node = imports.find((one, place) => one !== sorted[place])
      const fix = (fixer) =>
        imports.map((one, place) => fixer.replaceText(one, sourceCode.getText(sorted[place])))
      if (node) context.report({ node, messageId: 'order', fix })
    },
  }),
}

/** There are five text sizes and fixed steps for spacing. `eslint --fix` replaces others with the nearest one. */
const textSizes = { note: 22, small: 26, body: 30, title: 36, hero: 56 }
const sized = /^( *)(font-size|(?:row-|column-)?gap|(?:margin|padding)[a-z-]*):([^;{}]*);/gm

const nearestText = (units) =>
  Object.entries(textSizes).reduce((best, one) =>
    Math.abs(one[1] - units) < Math.abs(best[1] - units) ? one : best,
  )[0]
const isStep = (units) => units % 8 === 0 || units === 4
const nearestStep = (units) =>
  Math.sign(units) * (Math.abs(units) < 6 ? 4 : Math.round(Math.abs(units) / 8) * 8)

const sizesInSteps = {
  meta: {
    type: 'suggestion',
    fixable: 'code',
    messages: {
      text: 'Text has one of five sizes: var(--text-{{nearest}}). `eslint --fix` does it.',
      space: 'Space goes in steps of 8rpx, or is 4rpx: {{nearest}}. `eslint --fix` does it.',
    },
  },
  create(context) {
    const { text } = context.sourceCode
    const report = (messageId, start, old, nearest) =>
      context.report({
        loc: {
          start: context.sourceCode.getLocFromIndex(start),
          end: context.sourceCode.getLocFromIndex(start + old.length),
        },
        messageId,
        data: { nearest },
        fix: (fixer) =>
          fixer.replaceTextRange(
            [start, start + old.length],
            messageId === 'text' ? `var(--text-${nearest})` : nearest,
          ),
      })
    return {
      Program() {
        const styles = text.search(/^<style/m)
        if (styles < 0) return
        for (const declaration of text.slice(styles).matchAll(sized)) {
          const [, indent, property, value] = declaration
          const valueAt = styles + declaration.index + indent.length + property.length + 1
          for (const length of value.matchAll(/(-?[\d.]+)rpx/g)) {
            const old = length[0]
            const units = Number(length[1])
            if (property === 'font-size') report('text', valueAt + length.index, old, nearestText(units))
            else if (!isStep(Math.abs(units)))
              report('space', valueAt + length.index, old, `${nearestStep(units)}rpx`)
          }
        }
      },
    }
  },
}

/** Chrome 87 ignores rules with a list in `:not()`. The build would create such lists, too. */
const noListInNot = {
  meta: {
    type: 'problem',
    messages: { list: 'Write ":not(a):not(b)": the oldest phones know no list in it.' },
  },
  create: (context) => ({
    Program() {
      const { text } = context.sourceCode
      const styles = text.search(/^<style/m)
      if (styles < 0) return
      for (const { index } of text.slice(styles).matchAll(/:not\((?:[^(),]|\([^()]*\))*,/g))
        context.report({ loc: context.sourceCode.getLocFromIndex(styles + index), messageId: 'list' })
    },
  }),
}

export const projectRules = {
  rules: {
    'imports-in-order': importsInOrder,
    'known-pages': knownPages,
    'no-list-in-not': noListInNot,
    'one-case': oneCase,
    'own-elements': ownElements,
    'sizes-in-steps': sizesInSteps,
  },
}
