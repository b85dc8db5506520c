import { Suspense } from 'react';
import { Link, useLocation } from 'wouter';
import { Cargando } from '@/componentes/Estados.tsx';
import { useSesion } from '@/sesion/sesion.ts';
import clases from './Marco.module.css';
import { COMPONENTES, construidas } from './pantallas.ts';

export function Marco() {
  const { pantallas } = useSesion();
  const [lugar] = useLocation();
  const Pantalla = COMPONENTES.get(lugar.split('/')[1]);
  return (
    <div className={clases.marco}>
      <nav className={clases.menu}>
        {construidas(pantallas).map((p) => (
          <Link key={p.id} href={`/${p.id}`} style={{ display: 'block', color: 'inherit', padding: 6 }}>
            {p.tituloVisible}
          </Link>
        ))}
      </nav>
      <main className={clases.pantalla}>
        <Suspense fallback={<Cargando />}>{Pantalla && <Pantalla />}</Suspense>
      </main>
    </div>
  );
}
