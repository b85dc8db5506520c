/** The service counts them from 1. */
export const DIAS_DE_VISITA = ['Lun', 'Mar', 'Mié', 'Jue', 'Vie', 'Sáb'];
