import { BlockList, isIP } from 'node:net'

const privateRanges = new BlockList()
for (const range of [
  '0.0.0.0/8',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.0.0.0/24',
  '192.168.0.0/16',
  '224.0.0.0/3',
  '::/96',
  '64:ff9b:1::/48',
  'fc00::/7',
  'fe80::/9',
  'ff00::/8',
]) {
  const [network = '', prefix] = range.split('/')
  privateRanges.addSubnet(network, Number(prefix), network.includes(':') ? 'ipv6' : 'ipv4')
}

/** Whether an IP address belongs to this machine or its local network. */
export function isPrivateAddress(address: string): boolean {
  return privateRanges.check(address, address.includes(':') ? 'ipv6' : 'ipv4')
}

/** The IP address that an URL has for its host; null when it has a name. */
export function literalAddressOf({ hostname }: URL): string | null {
  const host = hostname.replace(/^\[|\]$/g, '')
  return isIP(host) ? host : null
}

/** Whether a host has a name, or a private address, that means something only here: nobody else can take it. */
export function hasLocalName(url: URL): boolean {
  return (
    hasPrivateHost(url) ||
    /^[^.:]+$|\.(?:local|localdomain|lan|home|home\.arpa|internal|intranet|corp|private|test)\.?$/.test(
      url.hostname,
    )
  )
}

/** As far as that can be told without asking a name server. */
export function hasPrivateHost(url: URL): boolean {
  const address = literalAddressOf(url)
  return address ? isPrivateAddress(address) : /(^|\.)localhost\.?$/.test(url.hostname)
}
