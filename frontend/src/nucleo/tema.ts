import { type CSSVariablesResolver, createTheme } from '@mantine/core';

/** Shades 5 and 6 carry white letters, 4 is read on the dark ground and 6 on the light one: all at 4.5 : 1. */
// biome-ignore format: one scale to a line
const COLORES = {
  indigo: ['#F1F1FE', '#E6E6FD', '#D2D1FB', '#BDBBF9', '#A5A3FA', '#5753EB', '#3F3BD9', '#3330B8', '#2B2896', '#2C2A8F'],
  green: ['#ECFDF3', '#D9F7E4', '#B5EDCB', '#86E0AC', '#5AD492', '#15803D', '#13753A', '#116232', '#0F552C', '#14532D'],
  red: ['#FEF2F2', '#FEE4E2', '#FECDCA', '#FDB0AA', '#FF958C', '#D12F25', '#BF251C', '#A31F17', '#8A1C15', '#8A1C15'],
  orange: ['#FFF8EB', '#FEEFC7', '#FEDF89', '#FDCE63', '#FBB83C', '#B35309', '#A04A08', '#8A3F0A', '#77350B', '#7A3A0C'],
  gray: ['#F5F6FB', '#EDEEF6', '#E3E5F0', '#D9DBE8', '#898DA6', '#666A85', '#595D78', '#44485F', '#2E3147', '#1A1C2E'],
  dark: ['#ECEDF7', '#C5C8DD', '#A3A7C4', '#767BA0', '#2C3150', '#262A46', '#1D2139', '#151829', '#0D0F1E', '#080913'],
} as const;

const LETRA = 'Inter, system-ui, sans-serif';
const AL_INSTANTE = { transitionProps: { duration: 0 } };

export const tema = createTheme({
  colors: COLORES,
  primaryColor: 'indigo',
  primaryShade: { light: 6, dark: 5 },
  black: '#1A1C2E',
  fontFamily: LETRA,
  headings: {
    fontFamily: LETRA,
    fontWeight: '650',
    sizes: { h1: { fontSize: '1.5rem' }, h2: { fontSize: '1.125rem' }, h3: { fontSize: '1rem' } },
  },
  defaultRadius: 'md',
  cursorType: 'pointer',
  respectReducedMotion: true,
  components: {
    Badge: { defaultProps: { variant: 'light', radius: 'sm', tt: 'none', fw: 600, fz: 'xs', lts: 0 } },
    InputWrapper: {
      // What must be filled in says so when it is missing; a mark on few of them would mislead about the rest.
      defaultProps: { inputWrapperOrder: ['label', 'input', 'description', 'error'], withAsterisk: false },
    },
    Menu: { defaultProps: { shadow: 'md', ...AL_INSTANTE } },
    Popover: { defaultProps: { shadow: 'md', ...AL_INSTANTE } },
    Tooltip: { defaultProps: { events: { hover: true, focus: true, touch: false } } },
  },
});

const DE_NOCHE = '#151829';

/** A state's chip keeps its colour on the dark ground, as on the light one: coloured letters on a shade of the same. */
const ESTADOS_DE_NOCHE = Object.fromEntries(
  Object.entries(COLORES).flatMap(([color, tonos]) => [
    [`--mantine-color-${color}-light`, `color-mix(in srgb, ${tonos[4]} 18%, ${DE_NOCHE})`],
    [`--mantine-color-${color}-light-hover`, `color-mix(in srgb, ${tonos[4]} 28%, ${DE_NOCHE})`],
    [`--mantine-color-${color}-light-color`, tonos[color === 'gray' ? 2 : 3]],
  ]),
);

export const variables: CSSVariablesResolver = () => ({
  variables: {},
  light: {
    '--fondo': '#F5F6FB',
    '--superficie': '#FFFFFF',
    '--linea': '#E3E5F0',
    '--resalte': '#F1F1FE',
    '--mantine-color-dimmed': '#595D78',
    '--mantine-color-placeholder': '#666A85',
    '--mantine-color-default-border': '#D0D3E3',
  },
  dark: {
    ...ESTADOS_DE_NOCHE,
    '--fondo': '#0D0F1E',
    '--superficie': DE_NOCHE,
    '--linea': '#262A46',
    '--resalte': '#22244A',
    '--mantine-color-dimmed': '#A3A7C4',
    '--mantine-color-placeholder': '#9397B6',
    '--mantine-color-default-border': '#3A4063',
    '--mantine-color-error': '#FF958C',
  },
});
