/*
 * Runs one side of the exchange. The constructor blinds a random share with the password scalar,
 * Finish takes the blinding off the other side's share and derives the key and both confirmations
 * from a transcript, and VerifyPeer compares the one that came. The key and the confirmations are
 * empty until Finish has returned true. Both sides must give the same identities, scalar and
 * additional data, or their confirmations differ.
 */
#include "headsets/crypto/Spake2.h"

#include "headsets/ArgumentError.h"
#include "headsets/crypto/Hkdf.h"

namespace Quelt::HeadsetHub::Crypto {

namespace {
constexpr std::string_view ContextLabel = "quelt-hub-spake2-w-v1", ConfirmationLabel = "ConfirmationKeys";
}

const P256::Point& Spake2::M() {
  static const P256::Point point = Decode("02886e2f97ace46e55ba9dd7242579f2993b64e16ef3dcab95afd497333d8fa12f");
  return point;
}
const P256::Point& Spake2::NPoint() {
  static const P256::Point point = Decode("03d8bbd6c639c62937b04d997f38c3770719c629d7014d49a24b4f98baa1292b49");
  return point;
}

P256::Point Spake2::Decode(std::string_view hex) {
  P256::Point point;
  if (!P256::TryDecode(Hkdf::Hex(hex), point)) throw std::logic_error("Bad SPAKE2 constant");
  return point;
}

Spake2::Spake2(Role role, std::string idA, std::string idB, BigNumber w)
    : Spake2(role, std::move(idA), std::move(idB), std::move(w), P256::RandomScalar()) {}

Spake2::Spake2(Role role, std::string idA, std::string idB, BigNumber w, BigNumber secret)
    : role_(role), idA_(std::move(idA)), idB_(std::move(idB)), w_(std::move(w)), secret_(std::move(secret)) {
  // The message is secret * G + w * M for A, and the same with NPoint for B, so each side knows
  // which mask to take off.
  const P256::Point mask = P256::Multiply(role_ == Role::A ? M() : NPoint(), w_);
  message_ = P256::Encode(P256::Add(P256::Multiply(P256::G(), secret_), mask));
}

bool Spake2::Finish(std::string_view peer, std::string_view aad) {
  // ke_ is set only on success, so a refused share changes nothing and Finish may be called again.
  if (ke_) throw std::logic_error("Already finished");
  P256::Point share;
  if (!P256::TryDecode(peer, share)) return false;
  const bool isA = role_ == Role::A;
  const P256::Point mask = P256::Multiply(isA ? NPoint() : M(), w_);
  // Without its mask the peer's share is its secret * G. Times the secret here, both sides reach
  // the same point, but only if their w agrees.
  const P256::Point k = P256::Multiply(P256::Add(share, P256::Negate(mask)), secret_);
  // Here the peer sent just its mask, and the result wouldn't depend on the secret.
  if (k.IsInfinity) return false;
  // Shares enter as they were sent: the other side may have left out Y.
  const std::string text =
      Transcript(idA_, idB_, isA ? message_ : peer, isA ? peer : message_, P256::Encode(k), P256::ToBytes32(w_));
  const std::string keys = Hkdf::Sha256(text);
  // The first 16 bytes of the hash become the key, the last 16 only feed the confirmations.
  const std::string confirming =
      Hkdf::Derive(keys.substr(16), {}, std::string(ConfirmationLabel) + std::string(aad), 32);
  const std::string ofA = Hkdf::HmacSha256(confirming.substr(0, 16), text);
  const std::string ofB = Hkdf::HmacSha256(confirming.substr(16), text);
  ke_ = keys.substr(0, 16);
  mine_ = isA ? ofA : ofB;
  theirs_ = isA ? ofB : ofA;
  return true;
}

bool Spake2::VerifyPeer(const std::optional<std::string>& confirmation) const {
  return Hkdf::FixedTimeEquals(theirs_, confirmation);
}

BigNumber Spake2::PasswordScalar(std::string_view code, std::string_view idA, std::string_view idB) {
  if (code.empty()) throw ArgumentError("Empty code", "code");
  // Eight bytes more than the order has, so that no remainder is much likelier than another.
  const std::string wide = Hkdf::Derive(code, ContextLabel, std::string(idA) + std::string(idB), 40);
  BigNumber w = P256::Mod(P256::ReadBE(wide, 0, wide.size()), P256::N());
  // A zero would make the mask vanish.
  return w.IsZero() ? BigNumber(1) : w;
}

std::string Spake2::Transcript(std::string_view idA, std::string_view idB, std::string_view pA, std::string_view pB,
                               std::string_view k, std::string_view w) {
  std::string text;
  for (std::string_view part : {idA, idB, pA, pB, k, w}) {
    // Eight bytes of length, lowest first, go before each part: 258 gives 02 01 and six zeros. So
    // "ab", "c" and "a", "bc" can't give the same text.
    for (int shift = 0; shift < 64; shift += 8) text += static_cast<char>(uint64_t{part.size()} >> shift & 255);
    text += part;
  }
  return text;
}

}  // namespace Quelt::HeadsetHub::Crypto
