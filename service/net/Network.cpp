/*
 * Reduces an address to its network; what doesn't parse as IPv6 comes back unchanged.
 */
#include "service/net/Network.h"

#include <arpa/inet.h>

#include <cstring>

std::string NetworkOf(const std::string& address) {
  in6_addr whole;
  if (inet_pton(AF_INET6, address.c_str(), &whole) != 1) return address;
  char text[INET6_ADDRSTRLEN] = "";
  // Must precede the cut, which would turn every mapped IPv4 address into ::/64.
  if (IN6_IS_ADDR_V4MAPPED(&whole)) return inet_ntop(AF_INET, &whole.s6_addr[12], text, sizeof text);
  if (IN6_IS_ADDR_LOOPBACK(&whole)) return address;
  std::memset(&whole.s6_addr[8], 0, 8);
  return std::string(inet_ntop(AF_INET6, &whole, text, sizeof text)) + "/64";
}
