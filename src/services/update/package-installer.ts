/** What installs Android packages. A host on a phone would lend one; a desktop has none. */
export interface PackageInstaller {
  /** The processor's kind, as the system names it: "arm64-v8a". */
  deviceAbi(): Promise<string>;
  canRequestPackageInstalls(): Promise<boolean>;
  openInstallPermissionSettings(): Promise<void>;
  /** Hands the file to the system; fails with the system's reason. */
  open(path: string): Promise<void>;
}
