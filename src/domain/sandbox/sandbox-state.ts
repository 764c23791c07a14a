/** The closed environment in which agents work, and what this computer lets them control. */
export type SandboxState = SandboxCondition & {
  /** Of the virtual machine, where this computer can have one. It comes also without a task. */
  readonly image?: SandboxImageState;
};

export type SandboxImageState =
  | { readonly kind: 'checking' }
  /** In percent. */
  | { readonly kind: 'downloading'; readonly progress: number }
  | { readonly kind: 'ready' }
  | { readonly kind: 'error'; readonly message: string };

type SandboxCondition =
  | { readonly kind: 'idle' }
  | {
      readonly kind: 'preparing';
      readonly stage: 'download' | 'import' | 'start';
      /** In percent. */
      readonly progress: number;
    }
  | {
      readonly kind: 'ready';
      readonly uptimeSec: number;
      /** In percent. */
      readonly cpu: number;
      readonly memoryMb: number;
      readonly diskMb: number;
      readonly cores?: number;
      readonly memoryTotalMb?: number;
      readonly diskTotalMb?: number;
    }
  | { readonly kind: 'crashed'; readonly message: string }
  | {
      readonly kind: 'unsupported';
      readonly reason: string;
      readonly fallback: boolean;
      readonly warning?: 'egress-advisory';
    };

export type HostPermission = 'granted' | 'missing' | 'not-applicable';

/** Whether agents may look at the screen and use the programs of this computer. */
export interface HostPermissions {
  readonly screenRecording: HostPermission;
  readonly accessibility: HostPermission;
}

export const NO_HOST_PERMISSIONS: HostPermissions = {
  screenRecording: 'not-applicable',
  accessibility: 'not-applicable',
};
