#include "headsets/bridge/AdbWire.h"

#include <arpa/inet.h>

#include <algorithm>

#include "headsets/ArgumentError.h"

namespace Quelt::HeadsetHub {

namespace {
bool IsDigit(char one) { return one >= '0' && one <= '9'; }
bool IsLetter(char one) { return (one >= 'a' && one <= 'z') || (one >= 'A' && one <= 'Z'); }
bool IsAddress(int family, std::string_view text) {
  in6_addr room;
  return inet_pton(family, std::string(text).c_str(), &room) == 1;
}
}  // namespace

std::string AdbWire::EncodeRequest(std::string_view payload) {
  if (payload.size() > MaxRequestLength) throw ArgumentError("adb request too long", "payload");
  std::string request(4, '0');
  WriteHex4(request, 0, static_cast<int>(payload.size()));
  return request.append(payload);
}

void AdbWire::WriteHex4(std::span<char> bytes, size_t offset, int value) {
  if (value < 0 || value > 0xFFFF) throw ArgumentError("Four digits hold 0 to 65535", "value");
  for (size_t i = 0; i < 4; ++i) bytes[offset + i] = "0123456789abcdef"[value >> (12 - 4 * i) & 15];
}

bool AdbWire::TryParseHex4(std::string_view bytes, size_t offset, int& value) {
  value = 0;
  if (bytes.size() < 4 || offset > bytes.size() - 4) return false;
  int read = 0;
  for (char digit : bytes.substr(offset, 4)) {
    if (HexDigit(digit) < 0) return false;
    read = read * 16 + HexDigit(digit);
  }
  value = read;
  return true;
}

int AdbWire::HexDigit(char digit) {
  if (IsDigit(digit)) return digit - '0';
  if (digit >= 'a' && digit <= 'f') return digit - 'a' + 10;
  if (digit >= 'A' && digit <= 'F') return digit - 'A' + 10;
  return -1;
}

bool AdbWire::IsValidSerial(std::string_view text) {
  return !text.empty() && text.size() <= 128 && std::ranges::all_of(text, [](char one) {
    return IsLetter(one) || IsDigit(one) || std::string_view("%-.:[]_").find(one) != std::string_view::npos;
  });
}

bool AdbWire::IsValidHostPort(std::string_view text) {
  const size_t colon = text.rfind(':');
  if (text.size() > 64 || colon == std::string_view::npos || colon == 0) return false;
  const std::string_view host = text.substr(0, colon), port = text.substr(colon + 1);
  int number = 0;
  for (char digit : port) {
    if (!IsDigit(digit) || number > 0xFFFF) return false;
    number = number * 10 + (digit - '0');
  }
  if (number < 1 || number > 0xFFFF) return false;
  const bool inBrackets = host.size() > 2 && host.starts_with('[') && host.ends_with(']');
  return inBrackets ? IsAddress(AF_INET6, host.substr(1, host.size() - 2)) : IsAddress(AF_INET, host);
}

}  // namespace Quelt::HeadsetHub
