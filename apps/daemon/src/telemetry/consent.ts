import type { AppConfig } from '../settings/app-config.ts';

type Settings = Pick<AppConfig, 'telemetry'>;

/** Without it nothing leaves the machine; read the settings anew for every use. */
export const hasMetricsConsent = ({ telemetry }: Settings): boolean => telemetry?.metrics === true;

/** A trace holds what the user and the agent wrote. */
export const hasTraceConsent = (settings: Settings): boolean =>
  hasMetricsConsent(settings) && settings.telemetry?.content === true;
