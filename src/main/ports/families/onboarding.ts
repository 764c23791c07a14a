/** How far a new user has come through the introduction, and the permissions that it asks for. */
import { NO_OS_PERMISSIONS } from '../../../domain/onboarding/onboarding.ts';
import { log } from '../../services/log/log.ts';
import { saveProfileSetting } from '../../services/store/profile-settings.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

type OnboardingServices = Pick<PortContext, 'platform' | 'settings' | 'store' | 'osPermissions'>;

export function onboardingMethods(services: OnboardingServices): PortHandlers<'onboarding'> {
  const { platform, settings, store, osPermissions } = services;
  return {
    'onboarding.load': async () => settings.onboardingLoad(),
    // At once: a system may end the application right after it has given a permission.
    'onboarding.save': async progress => saveProfileSetting(store, 'onboarding', progress),
    'onboarding.permissions': async () =>
      platform.localExecution ? osPermissions.status() : NO_OS_PERMISSIONS,
    'onboarding.request': key => osPermissions.request(key),
    'onboarding.openSettings': key => osPermissions.openSettings(key),
    async 'onboarding.relaunch'() {
      log('onboarding: relaunch to apply a permission');
      platform.relaunch();
    },
  };
}
