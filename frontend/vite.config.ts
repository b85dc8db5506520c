/*
 * Serves and builds the React frontend, passing `/api` requests to a local server during
 * development.
 */
import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

/**
 * Resolved against this module's location, so the working directory doesn't matter.
 */
const carpeta = (relativa: string) => fileURLToPath(new URL(relativa, import.meta.url));

export const alias = { '@': carpeta('src') };

export default defineConfig({
  root: carpeta('.'),
  plugins: [react()],
  resolve: { alias },
  server: { proxy: { '/api': 'http://127.0.0.1:4317' } },
  build: { target: 'chrome125', reportCompressedSize: false, chunkSizeWarningLimit: 800 },
});
