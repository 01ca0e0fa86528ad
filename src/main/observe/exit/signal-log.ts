import type { Logger } from 'pino'
import {
  setProcessGroupFaultReporter,
  setSignalDeliveryReporter,
  setSignalRefusalReporter,
} from '../../../core/processes/signal-reports'

/** From now on the main log tells what happens with process signals. */
export function routeProcessSignalLogging(logger: Pick<Logger, 'info' | 'warn' | 'error'>): void {
  setSignalRefusalReporter((report) => logger.warn(report, 'process signal refused'))
  setSignalDeliveryReporter((report) => logger.info(report, 'process signal delivered'))
  setProcessGroupFaultReporter((report) => logger.error(report, 'process group guard fault'))
}
