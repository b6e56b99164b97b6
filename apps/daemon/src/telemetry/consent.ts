import type { AppConfig } from '../settings/app-config.ts';

/** Without it nothing leaves the machine; read the settings anew for every use. */
export const hasMetricsConsent = ({ telemetry }: AppConfig): boolean => telemetry?.metrics === true;
