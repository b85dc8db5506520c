export { default } from '@/etiquetas/Etiquetas.tsx';
