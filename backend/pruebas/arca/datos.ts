export const INSCRIPTO = {
  cuit: '20123456786',
  condicionIva: 'Responsable inscripto',
  domicilio: 'Mitre 120',
};

/** A buyer who gets an invoice A. */
export const EMPRESA = { docTipo: 80, docNro: '30-71234567-1', nombre: 'Pérez Hnos. S.A.', condicionIva: 1 };

export const SECRETO = 'a'.repeat(64);
