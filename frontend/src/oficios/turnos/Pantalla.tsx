export { Agenda as default } from './Agenda.tsx';
