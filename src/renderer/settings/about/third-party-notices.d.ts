declare module 'virtual:third-party-notices' {
  const packages: import('#shared/app.ts').LicensePackage[]
  export default packages
}
