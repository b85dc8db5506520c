import { onTestFinished, vi } from 'vitest';

/** Stops the clock at that instant, or at this one, until the test ends. `vi.setSystemTime` moves it. */
export function enElMomento(instante: Date | string | number = Date.now()): void {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(instante) });
  onTestFinished(() => void vi.useRealTimers());
}
