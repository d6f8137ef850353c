import { Window } from 'happy-dom'
import { readFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import postcss from 'postcss'
import { parse } from 'vue/compiler-sfc'

const source = resolve(import.meta.dirname, '../src')
const { document } = new Window()
const isElement = ({ type }) => type === 1
/** Elements without markup of their own. */
const frames = new Set(['template', 'slot', 'component', 'Transition', 'Teleport', 'KeepAlive'])
/** Removes states such as `:hover`, so that the rule checks the selector as if they always applied. */
const state =
  '::?(?:before|after|active|hover|focus(?:-visible|-within)?|disabled|checked|placeholder)(?![\\w-])'
const states = new RegExp(`:not\\(${state}\\)|${state}`, 'g')

const known = new Map()
function read(path) {
  if (!known.has(path)) {
    const { descriptor } = parse(readFileSync(path, 'utf8'), { filename: path })
    const imports = (descriptor.scriptSetup?.content ?? '').matchAll(/import (\w+) from '(.+\.vue)'/g)
    const children = [...imports].map(([, name, from]) => [
      name,
      from.startsWith('@/') ? resolve(source, from.slice(2)) : resolve(dirname(path), from),
    ])
    known.set(path, {
      ...descriptor,
      children: new Map(children),
      nodes: descriptor.template?.ast.children ?? [],
    })
  }
  return known.get(path)
}

/** The root elements of a component: the parent's scoped styles apply to them. */
function outerTags(path) {
  const { nodes, children } = read(path)
  const tagsOf = (node) => {
    // The parent renders the content of a slot.
    if (node.tag === 'slot') return []
    if (frames.has(node.tag)) return node.children.filter(isElement).flatMap(tagsOf)
    return children.has(node.tag) ? outerTags(children.get(node.tag)) : [node.tag]
  }
  return [...new Set(nodes.filter(isElement).flatMap(tagsOf))]
}

/** Renders the template to a DOM in which the roots of child components are marked with the component's name. */
function draw(nodes, children, parent) {
  for (const node of nodes.filter(isElement)) {
    if (frames.has(node.tag)) draw(node.children, children, parent)
    else {
      const component = children.get(node.tag)
      for (const tag of component ? outerTags(component) : [node.tag]) {
        const element = document.createElement(tag)
        for (const { type, name, value } of node.props)
          if (type === 6) element.setAttribute(name, value?.content ?? '')
        if (component) element.dataset.of = node.tag
        parent.append(element)
        draw(node.children, children, element)
      }
    }
  }
  return parent
}

/** Reports scoped styles such as `button {}` that unintentionally apply to the root elements of child components. */
export const ownElements = {
  meta: {
    type: 'problem',
    messages: { foreign: '"{{selector}}" also changes {{names}}: give the elements that are meant a class.' },
  },
  create: (context) => ({
    Program() {
      const { styles, nodes, children } = read(context.filename)
      const page = draw(nodes, children, document.createElement('div'))
      for (const { scoped, content, loc } of styles) {
        if (!scoped) continue
        postcss.parse(content).walkRules(({ selectors, parent, source: { start } }) => {
          if (parent.name?.endsWith('keyframes')) return
          for (const selector of selectors) {
            const isBare = /(?:^|[\s>+~])[a-z][^\s>+~]*$/.test(selector) && !/:deep|:slotted/.test(selector)
            const found = isBare ? [...page.querySelectorAll(selector.replace(states, ''))] : []
            // Icons may share the style of the text beside them.
            const names = new Set(
              found.map(({ dataset }) => dataset.of).filter((of) => of && of !== 'AppIcon'),
            )
            if (!names.size) continue
            const line = loc.start.line + start.line - 1
            context.report({
              loc: { line, column: 0 },
              messageId: 'foreign',
              data: { selector, names: [...names].join(', ') },
            })
          }
        })
      }
    },
  }),
}
