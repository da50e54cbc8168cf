/*
 * Wraps OpenSSL's arithmetic for P-256 in plain values. A Point is turned into a Place, which
 * holds OpenSSL's own form and checks that the point is on the curve; the operation runs on that,
 * and Read turns the result back. The curve and its parameters are created on first use and shared
 * by all calls. Numbers travel as 32 bytes, highest byte first.
 */
#include "headsets/crypto/P256.h"

#include <openssl/bn.h>
#include <openssl/ec.h>
#include <openssl/obj_mac.h>

#include "base/Log.h"
#include "headsets/ArgumentError.h"

namespace Quelt::HeadsetHub::Crypto {

namespace {

const EC_GROUP* Curve() {
  static const EC_GROUP* const curve = EC_GROUP_new_by_curve_name(NID_X9_62_prime256v1);
  return curve;
}

using Scratch = std::unique_ptr<BN_CTX, decltype(&BN_CTX_free)>;
// Scratch numbers may hold parts of a secret scalar, so they come from OpenSSL's secure heap where
// one is set up.
Scratch NewScratch() { return {BN_CTX_secure_new(), BN_CTX_free}; }

// The same point as OpenSSL has it.
struct Place {
  std::unique_ptr<EC_POINT, decltype(&EC_POINT_clear_free)> point{EC_POINT_new(Curve()), EC_POINT_clear_free};
  Place() = default;
  explicit Place(const P256::Point& from) {
    if (from.IsInfinity) {
      EC_POINT_set_to_infinity(Curve(), point.get());
    } else if (EC_POINT_set_affine_coordinates(Curve(), point.get(), from.X.get(), from.Y.get(), nullptr) != 1) {
      // OpenSSL checks the curve equation when it sets coordinates, so Multiply, Add and Negate
      // throw here for a point that doesn't satisfy it.
      throw ArgumentError("The point is not on the curve", "point");
    }
  }
  P256::Point Read() const {
    if (EC_POINT_is_at_infinity(Curve(), point.get())) return P256::Point::Infinity();
    P256::Point read;
    const int good = EC_POINT_get_affine_coordinates(Curve(), point.get(), read.X.get(), read.Y.get(), nullptr);
    Expect(good == 1, "OpenSSL could not read a point");
    return read;
  }
};

// The values are read from OpenSSL's group rather than written out, so they can't disagree with
// the curve that does the arithmetic.
struct Parameters {
  BigNumber p, n, a, b;
  P256::Point g;
  Parameters() {
    EC_GROUP_get_curve(Curve(), p.get(), a.get(), b.get(), nullptr);
    EC_GROUP_get_order(Curve(), n.get(), nullptr);
    EC_POINT_get_affine_coordinates(Curve(), EC_GROUP_get0_generator(Curve()), g.X.get(), g.Y.get(), nullptr);
  }
};
const Parameters& Known() {
  static const Parameters parameters;
  return parameters;
}

}  // namespace

const BigNumber& P256::P() { return Known().p; }
const BigNumber& P256::N() { return Known().n; }
const BigNumber& P256::A() { return Known().a; }
const BigNumber& P256::B() { return Known().b; }
const P256::Point& P256::G() { return Known().g; }

P256::Point P256::Multiply(const Point& point, const BigNumber& k) {
  // Brings the scalar into 0 to N - 1 without changing the result: N + 2 multiplies like 2, and N
  // gives infinity. It is also a copy of our own, so the flag below doesn't touch the caller's
  // number.
  const BigNumber scalar = Mod(k, N());
  // Asks OpenSSL for code paths whose timing doesn't depend on the scalar, which may be a private
  // key.
  BN_set_flags(scalar.get(), BN_FLG_CONSTTIME);
  const Scratch scratch = NewScratch();
  const Place result;
  int good;
  if (point == G()) {  // OpenSSL keeps a table for this one
    good = EC_POINT_mul(Curve(), result.point.get(), scalar.get(), nullptr, nullptr, scratch.get());
  } else {
    const Place from(point);
    good = EC_POINT_mul(Curve(), result.point.get(), nullptr, from.point.get(), scalar.get(), scratch.get());
  }
  Expect(good == 1, "OpenSSL could not multiply a point");
  return result.Read();
}

P256::Point P256::Add(const Point& p, const Point& q) {
  // Adding a point to itself doubles it, and adding its negative gives infinity, which Read
  // reports as such.
  const Place a(p), b(q), sum;
  EC_POINT_add(Curve(), sum.point.get(), a.point.get(), b.point.get(), nullptr);
  return sum.Read();
}

P256::Point P256::Negate(const Point& p) {
  const Place point(p);
  EC_POINT_invert(Curve(), point.point.get(), nullptr);
  return point.Read();
}

bool P256::IsOnCurve(const Point& p) {
  // Coordinates must be below P, so that each point has just one accepted pair of numbers.
  if (p.IsInfinity || p.X >= P() || p.Y >= P()) return false;
  const Place place;
  return EC_POINT_set_affine_coordinates(Curve(), place.point.get(), p.X.get(), p.Y.get(), nullptr) == 1;
}

std::string P256::Encode(const Point& p) {
  if (p.IsInfinity) throw ArgumentError("Cannot encode the point at infinity", "p");
  return "\x04" + ToBytes32(p.X) + ToBytes32(p.Y);
}

bool P256::TryDecode(std::string_view bytes, Point& point) {
  // Set first, so that on failure the caller is left with infinity and not with an old point.
  point = Point::Infinity();
  const bool compressed = bytes.size() == 33 && (bytes[0] == 2 || bytes[0] == 3);
  // A first byte of 2 or 3 tells whether the missing Y is even or odd. The 65-byte forms that
  // begin with 6 or 7, which OpenSSL would take, are turned away.
  if (!compressed && !(bytes.size() == 65 && bytes[0] == 4)) return false;
  const Place place;
  const auto* from = reinterpret_cast<const unsigned char*>(bytes.data());
  if (EC_POINT_oct2point(Curve(), place.point.get(), from, bytes.size(), nullptr) != 1) return false;
  point = place.Read();
  return true;
}

BigNumber P256::RandomScalar() {
  BigNumber scalar;
  // The range starts at 0, and a zero scalar would give infinity, so it is drawn again.
  do {
    Expect(BN_priv_rand_range(scalar.get(), N().get()) == 1, "The system gave no random numbers");
  } while (scalar.IsZero());
  return scalar;
}

std::string P256::ToBytes32(const BigNumber& v) {
  std::string bytes(32, '\0');
  WriteBE(v, bytes, 0);
  return bytes;
}

void P256::WriteBE(const BigNumber& v, std::span<char> target, size_t offset) {
  // Comparing the offset first keeps the subtraction from wrapping. A target of 40 bytes allows
  // offsets 0 to 8.
  Expect(offset <= target.size() && target.size() - offset >= 32, "A number of the curve takes 32 bytes");
  auto* to = reinterpret_cast<unsigned char*>(target.data() + offset);
  // Shorter numbers get zeros in front: 1 becomes 31 zero bytes and a 1.
  if (BN_num_bytes(v.get()) > 32 || BN_bn2binpad(v.get(), to, 32) != 32) throw ArgumentError("Value too large", "v");
}

BigNumber P256::ReadBE(std::string_view bytes, size_t offset, size_t length) {
  // substr cuts the length to what is there, so offset 8 of 10 bytes reads 2 even if 32 are asked
  // for. An offset past the end throws std::out_of_range.
  bytes = bytes.substr(offset, length);
  BigNumber read;
  BN_bin2bn(reinterpret_cast<const unsigned char*>(bytes.data()), static_cast<int>(bytes.size()), read.get());
  return read;
}

BigNumber P256::Mod(const BigNumber& a, const BigNumber& m) {
  BigNumber rest;
  const Scratch scratch = NewScratch();
  Expect(BN_nnmod(rest.get(), a.get(), m.get(), scratch.get()) == 1, "OpenSSL could not divide");
  return rest;
}

BigNumber P256::Inv(const BigNumber& a) {
  BigNumber inverse;
  const Scratch scratch = NewScratch();
  // 0 and multiples of P have no inverse and give 0, which is the inverse of nothing, so callers
  // can test for it.
  if (!BN_mod_inverse(inverse.get(), a.get(), P().get(), scratch.get())) return 0;
  return inverse;
}

BigNumber P256::Parse(std::string_view hex) {
  BigNumber read;
  BIGNUM* number = read.get();
  // BN_hex2bn returns how many digits it read and stops at the first other character: "12g4" gives
  // 2 instead of 4 and throws. It fills the number that `read` already owns, as the pointer isn't
  // null.
  if (BN_hex2bn(&number, std::string(hex).c_str()) != static_cast<int>(hex.size())) {
    throw ArgumentError("No hex digits", "hex");
  }
  return read;
}

}  // namespace Quelt::HeadsetHub::Crypto
