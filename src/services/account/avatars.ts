const groups: [group: string, names: string[]][] = [
  ['faces', ['happy', 'cool', 'sleepy', 'wink', 'laugh', 'love', 'shocked', 'sad', 'smart', 'angel']],
  ['money', ['piggy-bank', 'money-bag', 'diamond', 'wallet', 'gold-coins']],
  [
    'cartoon',
    ['bear', 'dog', 'bird', 'cat', 'rabbit', 'pig', 'smile', 'sun', 'moon', 'star', 'cloud', 'flower'],
  ],
  ['faces', ['angry', 'confused', 'neutral', 'star-struck']],
]

/** The avatars that come with the app. A profile stores the path of the chosen one. */
export const avatars = groups.flatMap(([group, names]) =>
  names.map((name) => `/static/avatars/${group}/${name}.svg`),
)
