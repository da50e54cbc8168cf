#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace Quelt::HeadsetHub {

// How one talks with the debug bridge's server: four hexadecimal digits with the length, then the request. It answers
// "OKAY" or "FAIL". Also checks the names of devices that go into requests.
class AdbWire {
 public:
  static constexpr size_t MaxRequestLength = 4096, MaxReplyLength = 1'048'576;  // bytes
  static constexpr std::string_view Okay = "OKAY", Fail = "FAIL";

  static std::string EncodeRequest(std::string_view payload);
  static void WriteHex4(std::span<char> bytes, size_t offset, int value);
  static bool TryParseHex4(std::string_view bytes, size_t offset, int& value);
  static int HexDigit(char digit);  // -1 if it is none
  static bool IsOkay(std::string_view status) { return status.starts_with(Okay); }
  static bool IsFail(std::string_view status) { return status.starts_with(Fail); }

  static bool IsValidSerial(std::string_view text);
  // An address and a port, such as 192.168.1.23:5555 or [fe80::1]:5555. Names of hosts are none.
  static bool IsValidHostPort(std::string_view text);
};

}  // namespace Quelt::HeadsetHub
