import { onTestFinished, vi } from 'vitest';

/** Moves the date of this process, and so the service's, for the rest of the test. */
export function pasarMinutos(minutos: number): void {
  if (!vi.isFakeTimers()) {
    vi.useFakeTimers({ toFake: ['Date'] });
    onTestFinished(() => void vi.useRealTimers());
  }
  vi.setSystemTime(Date.now() + minutos * 60_000);
}
