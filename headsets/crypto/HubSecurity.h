#pragma once
#include <array>
#include <optional>

#include "headsets/crypto/Spake2.h"

namespace Quelt::HeadsetHub::Crypto {

// Pairs a trainer's device (the controller) with a headset, so that nobody else can lead the headset. They pair once
// with a code of six digits and keep the key that comes of it. Each later line begins with a handshake by that key,
// which gives both a cipher for each direction. This class only makes and checks messages: the caller carries them.
class HubSecurity {
 public:
  static constexpr int Version = 1;
  static constexpr size_t KeySize = 32, NonceSize = 16;
  enum class Direction : uint8_t { ControllerToHeadset = 1, HeadsetToController = 2 };

  static std::string NewPairingCode();
  static bool IsValidCode(std::string_view code);
  static bool IsValidId(std::string_view id);  // 1 to 64 letters, digits, dots, hyphens and underscores
  static const std::string& RequireId(const std::string& id);
  static std::string ControllerIdentity(const std::string& id);
  static std::string HeadsetIdentity(const std::string& id);
  static std::string PairKeyFromKe(std::string_view ke);

  class ControllerPairing {
   public:
    ControllerPairing(const std::string& controllerId, const std::string& headsetId, const std::string& code);
    const std::string& PA() const { return spake_.Message(); }
    bool OnReply(std::string_view pB, std::string_view confirmB);  // false: the headset doesn't know the code
    std::optional<std::string> PairKey, ConfirmA;

   private:
    Spake2 spake_;
  };

  class HeadsetPairing {
   public:
    HeadsetPairing(const std::string& controllerId, const std::string& headsetId, const std::string& code,
                   std::string_view pA);
    const std::string& PB() const { return spake_.Message(); }
    // This value tells whether a guessed code is right: a code is used up once it is sent.
    const std::optional<std::string>& ConfirmB() const { return spake_.MyConfirmation(); }
    bool Valid() const { return valid_; }
    std::optional<std::string> OnConfirm(
        std::string_view confirmA) const;  // the key; none if they didn't know the code

   private:
    Spake2 spake_;
    bool valid_;
  };

  // Seals or opens the messages of one direction. Both sides count them in step: after one that is lost or doesn't
  // open, no other will, and the line has to begin again.
  class FrameCipher {
   public:
    FrameCipher(std::string key, Direction direction, uint64_t counter = 0);
    std::string Seal(std::string_view plaintext);
    std::optional<std::string> Open(std::string_view frame);
    uint64_t Counter() const { return counter_; }

   private:
    std::string Nonce() const;
    std::string key_, aad_;
    uint64_t counter_;
  };

  struct SessionResult {
    std::string ControllerProof;
    FrameCipher Send, Receive;
  };
  class ControllerHandshake {
   public:
    ControllerHandshake(std::string controllerId, std::string headsetId, std::string pairKey);
    std::optional<SessionResult> OnReply(std::string_view eH, std::string_view nH, std::string_view proof) const;
    std::string EC, NC;

   private:
    std::string controllerId_, headsetId_, pairKey_;
    BigNumber secret_;
  };

  class HeadsetHandshake {
   public:
    HeadsetHandshake(const std::string& controllerId, const std::string& headsetId, std::string pairKey,
                     std::string_view eC, std::string_view nC);
    struct Ciphers {
      FrameCipher receive, send;
    };
    std::optional<Ciphers> OnConfirm(std::string_view controllerProof) const;
    std::string EH, NH;
    std::optional<std::string> Proof;
    bool Valid = false;

   private:
    std::string pairKey_, transcript_;
    std::array<std::string, 2> keys_;
  };

  static std::string SessionTranscript(std::string_view controllerId, std::string_view headsetId, std::string_view eC,
                                       std::string_view eH, std::string_view nC, std::string_view nH);
  static std::string Proof(std::string_view pairKey, char side, std::string_view transcript);
  // From the controller to the headset, and back.
  static std::array<std::string, 2> SessionKeys(std::string_view z, std::string_view pairKey,
                                                std::string_view transcript);
  static std::string SharedX(const P256::Point& peer, const BigNumber& secret);
};

}  // namespace Quelt::HeadsetHub::Crypto
