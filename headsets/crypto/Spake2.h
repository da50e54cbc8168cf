#pragma once
#include <optional>

#include "headsets/crypto/P256.h"

namespace Quelt::HeadsetHub::Crypto {

// One side of a key exchange in which both prove that they know the same short code, without telling it (RFC 9382,
// with P-256, SHA-256 and HMAC). Who guesses can try one code per exchange.
//
//   Spake2 mine(Spake2::Role::A, idA, idB, Spake2::PasswordScalar(code, idA, idB));
//   Send(mine.Message()); if (!mine.Finish(theirs)) ...; Send(*mine.MyConfirmation()); if (mine.VerifyPeer(proof)) ...
class Spake2 {
 public:
  enum class Role { A, B };
  Spake2(Role role, std::string idA, std::string idB, BigNumber w);
  Spake2(Role role, std::string idA, std::string idB, BigNumber w, BigNumber secret);

  const std::string& Message() const { return message_; }
  bool Finish(std::string_view peer, std::string_view aad = {});  // false: that was no share; another one may follow
  const std::optional<std::string>& Ke() const { return ke_; }    // the shared key, 16 bytes
  const std::optional<std::string>& MyConfirmation() const { return mine_; }
  bool VerifyPeer(const std::optional<std::string>& confirmation) const;

  static BigNumber PasswordScalar(std::string_view code, std::string_view idA, std::string_view idB);
  static std::string Transcript(std::string_view idA, std::string_view idB, std::string_view pA, std::string_view pB,
                                std::string_view k, std::string_view w);
  static const P256::Point& M();
  static const P256::Point& NPoint();
  static P256::Point Decode(std::string_view hex);

 private:
  Role role_;
  std::string idA_, idB_;
  BigNumber w_, secret_;
  std::string message_;
  std::optional<std::string> ke_, mine_, theirs_;
};

}  // namespace Quelt::HeadsetHub::Crypto
