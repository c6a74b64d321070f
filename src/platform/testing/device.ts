import { getGlobalHandler } from "../globalErrors";
import { buildOverrides } from "../internal/buildOverrides";
import { type DeviceFacts, pretendDevice } from "../internal/deviceFacts";
import { killApp } from "../internal/lifetime";
import { replacedModules } from "../internal/nativeModules";
import { analyticsCalls, diagnosticLines } from "../internal/records";

export const deviceControls = {
  build: {
    set: (name: string, text: string | undefined) => void buildOverrides.set(name, text),
  },
  native: {
    /** Null takes the module away. */
    set: (name: string, implementation: object | null) => void replacedModules.set(name, implementation),
    restore: (name: string) => void replacedModules.delete(name),
  },
  device: { set: (facts: Partial<DeviceFacts>) => pretendDevice(facts) },
  analytics: { log: analyticsCalls },
  diagLog: { lines: diagnosticLines },
  throwGlobal: (error: unknown, isFatal: boolean) => getGlobalHandler()(error, isFatal),
  /**
   * Ends this app as a crash would: its sockets break, an open transaction is lost, and nothing that it
   * asks of storage, the network or the clock is done or answered any more. The phone keeps what was stored.
   */
  kill: killApp,
};

export function resetDevice(): void {
  buildOverrides.clear();
  replacedModules.clear();
  pretendDevice();
  analyticsCalls.length = 0;
  diagnosticLines.length = 0;
}
