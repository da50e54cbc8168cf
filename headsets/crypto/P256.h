#pragma once
#include <span>
#include <string>
#include <string_view>

#include "headsets/crypto/BigNumber.h"

namespace Quelt::HeadsetHub::Crypto {

// Arithmetic on the curve P-256, and its points as bytes.
class P256 {
 public:
  struct Point {
    BigNumber X, Y;
    bool IsInfinity = false;
    static Point Infinity() { return {0, 0, true}; }
    bool operator==(const Point&) const = default;
  };
  static const BigNumber& P();  // the field's prime
  static const BigNumber& N();  // the order of the group
  static const BigNumber& A();
  static const BigNumber& B();
  static const Point& G();

  static Point Multiply(const Point& point, const BigNumber& k);
  static Point Add(const Point& p, const Point& q);
  static Point Negate(const Point& p);
  static bool IsOnCurve(const Point& p);  // false at infinity

  static std::string Encode(const Point& p);  // 65 bytes: 4, X, Y
  // Takes 33 bytes, which leave out Y, as well as 65. False if that is no point of the curve.
  static bool TryDecode(std::string_view bytes, Point& point);

  static BigNumber RandomScalar();  // 1 to N - 1
  static std::string ToBytes32(const BigNumber& v);
  static void WriteBE(const BigNumber& v, std::span<char> target, size_t offset);
  static BigNumber ReadBE(std::string_view bytes, size_t offset, size_t length);
  static BigNumber Mod(const BigNumber& a, const BigNumber& m);
  static BigNumber Inv(const BigNumber& a);  // modulo P
  static BigNumber Parse(std::string_view hex);
};

}  // namespace Quelt::HeadsetHub::Crypto
