/**
 * The colours of charts, as a canvas can't use CSS variables. They don't depend on the user's colours for gains and
 * losses.
 */
export const chartThemeColors = {
  light: {
    axisLine: '#E0E0E0',
    splitLine: '#F0F0F0',
    axisLabel: '#999999',
    secondaryLabel: '#666666',
    tooltipBg: 'rgba(0, 0, 0, 0.7)',
    tooltipText: '#ffffff',
    labelText: '#333333',
    areaGradient: verticalGradient('rgba(24, 144, 255, 0.3)', 'rgba(24, 144, 255, 0.05)'),
    /** The colour of the card, used for gaps between slices. */
    ground: '#ffffff',
  },
  dark: {
    axisLine: '#3D3D3D',
    splitLine: 'rgba(255, 255, 255, 0.06)',
    axisLabel: '#A6A6A6',
    secondaryLabel: '#8A8A8A',
    tooltipBg: 'rgba(0, 0, 0, 0.85)',
    tooltipText: '#ffffff',
    labelText: '#E0E0E0',
    areaGradient: verticalGradient('rgba(77, 141, 255, 0.10)', 'rgba(77, 141, 255, 0.02)'),
    ground: '#1e1e1e',
  },
}

export type ChartTheme = (typeof chartThemeColors)['light']

export function getChartTheme(theme: string): ChartTheme {
  return theme === 'dark' ? chartThemeColors.dark : chartThemeColors.light
}

/** A vertical gradient in the format of the chart library. */
export function verticalGradient(top: string, bottom: string) {
  return {
    type: 'linear' as const,
    x: 0,
    y: 0,
    x2: 0,
    y2: 1,
    colorStops: [
      { offset: 0, color: top },
      { offset: 1, color: bottom },
    ],
  }
}

/** The colours of pie and ring charts, in order. */
export const chartPalette = [
  '#5B8FF9',
  '#5AD8A6',
  '#F6BD16',
  '#E8684A',
  '#6DC8EC',
  '#9270CA',
  '#FF9D4D',
  '#269A99',
  '#FF99C3',
  '#A0D911',
  '#1890FF',
  '#52C41A',
  '#FAAD14',
  '#F5222D',
  '#13C2C2',
  '#722ED1',
  '#EB2F96',
  '#FA541C',
  '#2F4554',
  '#61A5E8',
  '#7ECF51',
  '#EECB5F',
  '#E4925D',
  '#C23531',
  '#2E4553',
  '#D48265',
  '#91C7AE',
  '#749F83',
  '#CA8622',
  '#BDA29A',
]

export function paletteColor(index: number): string {
  return chartPalette[index % chartPalette.length] ?? '#5B8FF9'
}

export interface ColorFamily {
  main: string
  light: string
  lighter: string
}

/** Colours for layered charts: each branch has one family, lighter on deeper levels. */
export const chartColorFamilies: ColorFamily[] = [
  { main: '#1890FF', light: '#69C0FF', lighter: '#BAE7FF' },
  { main: '#52C41A', light: '#95DE64', lighter: '#D9F7BE' },
  { main: '#FA8C16', light: '#FFC069', lighter: '#FFE7BA' },
  { main: '#F5222D', light: '#FF7875', lighter: '#FFCCC7' },
  { main: '#722ED1', light: '#B37FEB', lighter: '#E3D5F6' },
  { main: '#13C2C2', light: '#5CDBD3', lighter: '#B5F5EC' },
  { main: '#EB2F96', light: '#FF85C0', lighter: '#FFD6E7' },
  { main: '#A0D911', light: '#D3F261', lighter: '#F4FFB8' },
  { main: '#2F54EB', light: '#85A5FF', lighter: '#D6E4FF' },
  { main: '#237804', light: '#73D13D', lighter: '#D9F7BE' },
  { main: '#AD6800', light: '#FFC53D', lighter: '#FFF1B8' },
  { main: '#CF1322', light: '#FF4D4F', lighter: '#FFCCC7' },
  { main: '#531DAB', light: '#B37FEB', lighter: '#F0E6FF' },
  { main: '#006D75', light: '#36CFC9', lighter: '#B5F5EC' },
  { main: '#C41D7F', light: '#FF85C0', lighter: '#FFD6E7' },
  { main: '#7CB305', light: '#A0D911', lighter: '#F4FFB8' },
  { main: '#096DD9', light: '#69C0FF', lighter: '#BAE7FF' },
  { main: '#389E0D', light: '#95DE64', lighter: '#D9F7BE' },
  { main: '#CF5B4E', light: '#FF9C6E', lighter: '#FFD8BF' },
  { main: '#1D39C4', light: '#7C9CFF', lighter: '#D6E4FF' },
]

/** The colour of an item: darkest on the top level. */
export function familyColor(family: number, level: number): string {
  const colors = chartColorFamilies[family % chartColorFamilies.length]
  if (!colors) return '#ccc'
  return level === 0 ? colors.main : level === 1 ? colors.light : colors.lighter
}
