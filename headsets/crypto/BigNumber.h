#pragma once
#include <compare>
#include <cstdint>
#include <memory>

struct bignum_st;

namespace Quelt::HeadsetHub::Crypto {

// A whole number of any size, 0 or above. Its memory is wiped when it ends, since it may be a secret.
class BigNumber {
 public:
  BigNumber(uint64_t value = 0);
  BigNumber(const BigNumber& other);
  BigNumber(BigNumber&&) noexcept = default;
  BigNumber& operator=(BigNumber other) noexcept;

  bool operator==(const BigNumber& other) const { return (*this <=> other) == 0; }
  std::strong_ordering operator<=>(const BigNumber& other) const;
  bool IsZero() const { return *this == BigNumber(); }

  bignum_st* get() const { return value_.get(); }

 private:
  struct Wipe {
    void operator()(bignum_st* value) const;
  };
  std::unique_ptr<bignum_st, Wipe> value_;
};

}  // namespace Quelt::HeadsetHub::Crypto
