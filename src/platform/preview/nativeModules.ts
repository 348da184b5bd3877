/** Stand-ins of the system's own native modules, by name; each is made when it is first asked for. */
export const standInModules: Record<string, () => unknown> = {
  TamselDeviceInfo: () => ({
    getHardwareProfile: () => ({
      device_type: 'phone',
      ram_bucket: 'unknown',
      core_bucket: 'unknown',
      manufacturer: 'unknown',
    }),
    is64Bit: () => true,
  }),
};
