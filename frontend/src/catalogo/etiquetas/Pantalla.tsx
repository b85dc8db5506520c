export { default } from './Etiquetas.tsx';
