export { Agenda as default } from '@/oficios/turnos/Agenda.tsx';
