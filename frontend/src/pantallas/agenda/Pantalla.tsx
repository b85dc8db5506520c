export { Agenda as default } from '@/turnos/Agenda.tsx';
