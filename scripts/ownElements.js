import { Window } from 'happy-dom'
import { readFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import postcss from 'postcss'
import { parse } from 'vue/compiler-sfc'

const source = resolve(import.meta.dirname, '../src')
const { document } = new Window()
const isElement = ({ type }) => type === 1
/** These draw nothing themselves. */
const frames = new Set(['template', 'slot', 'component', 'Transition', 'Teleport', 'KeepAlive'])
/** What is so only at times: for this look all of it is so. */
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

/** The elements that a component consists of on its outside: they are reached by the styles of whoever uses it. */
function outerTags(path) {
  const { nodes, children } = read(path)
  const tagsOf = (node) => {
    // What somebody else puts in is theirs.
    if (node.tag === 'slot') return []
    if (frames.has(node.tag)) return node.children.filter(isElement).flatMap(tagsOf)
    return children.has(node.tag) ? outerTags(children.get(node.tag)) : [node.tag]
  }
  return [...new Set(nodes.filter(isElement).flatMap(tagsOf))]
}

/** The page as its styles see it; what belongs to another component is marked with its name. */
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

/** A rule for "button" or "p" that is meant for the own ones also changes the controls that are one on their outside. */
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
            // An icon belongs to the words that it stands with.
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
