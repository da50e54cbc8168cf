#pragma once
#include <string>

// Who counts as one asker: an IPv4 address, or the first 64 bits of an IPv6 one. Each line at home has 2^64 of the
// latter, so whoever is limited by his address would just take the next.
std::string NetworkOf(const std::string& address);
