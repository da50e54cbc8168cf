/*
 * Owns an OpenSSL BIGNUM through a unique_ptr whose deleter clears it, copies with BN_dup and
 * orders with BN_cmp. A moved-from number holds null until something is assigned to it.
 */
#include "headsets/crypto/BigNumber.h"

#include <openssl/bn.h>

#include <utility>

namespace Quelt::HeadsetHub::Crypto {

BigNumber::BigNumber(uint64_t value) : value_(BN_new()) { BN_set_word(get(), value); }
BigNumber::BigNumber(const BigNumber& other) : value_(BN_dup(other.get())) {}
BigNumber& BigNumber::operator=(BigNumber other) noexcept {
  std::swap(value_, other.value_);
  return *this;
}
std::strong_ordering BigNumber::operator<=>(const BigNumber& other) const { return BN_cmp(get(), other.get()) <=> 0; }
void BigNumber::Wipe::operator()(bignum_st* value) const { BN_clear_free(value); }

}  // namespace Quelt::HeadsetHub::Crypto
