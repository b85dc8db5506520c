import { dentroDe } from '#shared/formato.ts';
import { Respuesta } from './router.ts';

/** Answers with a workbook to save, named after what it holds and the day: "Ventas 05-03-2026.xlsx". */
export function enviarXlsx(nombre: string, libro: Buffer, conFecha = true): Respuesta {
  const dia = dentroDe(0).split('-').reverse().join('-');
  const archivo = `${nombre}${conFecha ? ` ${dia}` : ''}.xlsx`;
  return new Respuesta((res) => {
    res.setHeader('Content-Type', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet');
    res.setHeader('Content-Disposition', `attachment; filename*=UTF-8''${encodeURIComponent(archivo)}`);
    res.end(libro);
  });
}
