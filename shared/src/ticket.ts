export const IMPRIMIR = ['siempre', 'no', 'preguntar'] as const;
/** Of the roll, in millimetres, or a whole sheet. */
export const ANCHOS = [58, 80, 'a4'] as const;
export const CAJON = ['efectivo', 'siempre', 'no'] as const;

/** What is at hand beside one PC, and no business of the others. */
interface TicketDeCadaPc {
  impresora: string;
  ancho: (typeof ANCHOS)[number];
  /** After which sales the cash drawer opens. */
  cajon: (typeof CAJON)[number];
  carpetaPdf: string;
}

export interface ConfigTicket extends TicketDeCadaPc {
  imprimir: (typeof IMPRIMIR)[number];
  pie: string;
  logo: boolean;
  /** The text inside the code; empty for none. */
  qr: string;
  whatsappDueno: string;
  /** #3F3BD9, or empty. */
  color: string;
}

export const TICKET_POR_DEFECTO: Readonly<ConfigTicket> = {
  imprimir: 'preguntar',
  impresora: '',
  ancho: 80,
  pie: '¡Gracias por tu compra!',
  logo: true,
  qr: '',
  cajon: 'no',
  carpetaPdf: '',
  whatsappDueno: '',
  color: '',
};
