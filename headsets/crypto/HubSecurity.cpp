/*
 * Builds and checks the messages of pairing, handshake and frames. Pairing runs SPAKE2 over the
 * code, and once a side has verified the other's confirmation it derives the pairing key from the
 * shared secret. A handshake exchanges fresh curve points and nonces, puts them with both ids into
 * a transcript, and has each side prove the pairing key over it. The session keys come from the
 * ECDH result, the pairing key and the transcript, and go into one FrameCipher for each direction.
 * Steps must follow in that order, since a later one uses what an earlier one has stored.
 */
#include "headsets/crypto/HubSecurity.h"

#include <algorithm>
#include <cstring>

#include "base/Numbers.h"
#include "headsets/ArgumentError.h"
#include "headsets/crypto/ChaCha20Poly1305.h"
#include "headsets/crypto/Hkdf.h"

namespace Quelt::HeadsetHub::Crypto {

namespace {

// Both sides have these built in: a headset and a trainer's device with other ones never understand each other.
constexpr std::string_view ControllerPrefix = "quelt-hub-controller:", HeadsetPrefix = "quelt-hub-headset:",
                           PairKeyLabel = "quelt-hub-pairing-key-v1", SessionLabel = "quelt-hub-session-v1",
                           FrameLabel = "QHF1";
// The side's letter goes in front of the transcript in a proof. Without it both proofs of a
// session would be equal, and a peer could answer with the one it had just received.
constexpr char HeadsetSide = 'H', ControllerSide = 'C';

bool IsDigit(char one) { return one >= '0' && one <= '9'; }

const std::string& RequireCode(const std::string& code) {
  if (!HubSecurity::IsValidCode(code)) throw ArgumentError("The code must be 6 digits", "code");
  return code;
}

Spake2 Begin(Spake2::Role role, const std::string& controllerId, const std::string& headsetId,
             const std::string& code) {
  const std::string a = HubSecurity::ControllerIdentity(controllerId), b = HubSecurity::HeadsetIdentity(headsetId);
  // Both sides must pass the ids in the same order, controller first, whichever role they play:
  // the identities go into the password scalar as well as into the exchange.
  return {role, a, b, Spake2::PasswordScalar(code, a, b)};
}

}  // namespace

std::string HubSecurity::NewPairingCode() {
  // 4,294,967,295 / 1,000,000 is 4294 in whole numbers, so `Most` is 4,294,000,000. That range
  // holds each code exactly 4294 times, and a number from there up is drawn again.
  constexpr uint32_t Codes = 1'000'000, Most = UINT32_MAX / Codes * Codes;
  uint32_t number;
  do {
    std::memcpy(&number, Hkdf::Random(sizeof number).data(), sizeof number);
  } while (number >= Most);  // those above would make low codes likelier
  return Numbers::Format(static_cast<int>(number % Codes), "000000");
}

bool HubSecurity::IsValidCode(std::string_view code) { return code.size() == 6 && std::ranges::all_of(code, IsDigit); }

bool HubSecurity::IsValidId(std::string_view id) {
  // A colon isn't allowed, so no id can contain one of the prefixes that ControllerIdentity and
  // HeadsetIdentity put before it.
  return !id.empty() && id.size() <= 64 && std::ranges::all_of(id, [](char one) {
    return IsDigit(one) || (one >= 'a' && one <= 'z') || (one >= 'A' && one <= 'Z') || one == '-' || one == '.' ||
           one == '_';
  });
}

const std::string& HubSecurity::RequireId(const std::string& id) {
  if (!IsValidId(id)) throw ArgumentError("Invalid hub id", "id");
  return id;
}

// The prefix depends on the role, so a controller and a headset with the same id still have
// different identities.
std::string HubSecurity::ControllerIdentity(const std::string& id) {
  return std::string(ControllerPrefix) + RequireId(id);
}
std::string HubSecurity::HeadsetIdentity(const std::string& id) { return std::string(HeadsetPrefix) + RequireId(id); }

std::string HubSecurity::PairKeyFromKe(std::string_view ke) {
  return Hkdf::Derive(ke, {}, PairKeyLabel, static_cast<int>(KeySize));
}

// ---- pairing

HubSecurity::ControllerPairing::ControllerPairing(const std::string& controllerId, const std::string& headsetId,
                                                  const std::string& code)
    : spake_(Begin(Spake2::Role::A, controllerId, headsetId, RequireCode(code))) {}

bool HubSecurity::ControllerPairing::OnReply(std::string_view pB, std::string_view confirmB) {
  // Finish has to take the headset's message before its confirmation can be verified. On failure
  // PairKey and ConfirmA stay empty, so there is nothing to send or keep.
  if (!spake_.Finish(pB) || !spake_.VerifyPeer(std::string(confirmB))) return false;
  ConfirmA = spake_.MyConfirmation();
  PairKey = PairKeyFromKe(*spake_.Ke());
  return true;
}

// `spake_` is declared before `valid_`, so it is complete when Finish takes `pA`; swapping the two
// members would break that. If Finish refuses `pA`, the object still exists, but OnConfirm gives
// no key.
HubSecurity::HeadsetPairing::HeadsetPairing(const std::string& controllerId, const std::string& headsetId,
                                            const std::string& code, std::string_view pA)
    : spake_(Begin(Spake2::Role::B, controllerId, headsetId, code)), valid_(spake_.Finish(pA)) {}

std::optional<std::string> HubSecurity::HeadsetPairing::OnConfirm(std::string_view confirmA) const {
  if (!valid_ || !spake_.VerifyPeer(std::string(confirmA))) return std::nullopt;
  return PairKeyFromKe(*spake_.Ke());
}

// ---- sessions

std::string HubSecurity::SessionTranscript(std::string_view controllerId, std::string_view headsetId,
                                           std::string_view eC, std::string_view eH, std::string_view nC,
                                           std::string_view nH) {
  return Spake2::Transcript(controllerId, headsetId, eC, eH, nC, nH);
}

std::string HubSecurity::Proof(std::string_view pairKey, char side, std::string_view transcript) {
  // Both sides can compute either proof, since they hold the same key and transcript. That is how
  // one checks what the other sent.
  return Hkdf::HmacSha256(pairKey, side + std::string(transcript));
}

std::array<std::string, 2> HubSecurity::SessionKeys(std::string_view z, std::string_view pairKey,
                                                    std::string_view transcript) {
  // The pairing key serves as the salt, so the session keys depend on it as well as on the
  // exchange `z`. The transcript in the info ties them to this one handshake. Of the 64 bytes, the
  // first 32 are for controller to headset and the last 32 for the way back.
  const std::string both = Hkdf::Derive(z, pairKey, std::string(SessionLabel) + std::string(transcript), 64);
  return {both.substr(0, 32), both.substr(32)};
}

std::string HubSecurity::SharedX(const P256::Point& peer, const BigNumber& secret) {
  const P256::Point shared = P256::Multiply(peer, secret);
  // The point at infinity has no X to take a key from.
  if (shared.IsInfinity) throw std::logic_error("Bad ECDH result");
  // The fixed width matters, as both sides must feed the same bytes into the derivation: an X that
  // fits in 31 bytes keeps its leading zero.
  return P256::ToBytes32(shared.X);
}

// The scalar and nonce are new for each object, so a new handshake gets new session keys although
// the pairing key stays the same. EC and NC go to the headset, and `secret_` stays here for
// OnReply.
HubSecurity::ControllerHandshake::ControllerHandshake(std::string controllerId, std::string headsetId,
                                                      std::string pairKey)
    : NC(Hkdf::Random(NonceSize)),
      controllerId_(RequireId(controllerId)),
      headsetId_(RequireId(headsetId)),
      pairKey_(std::move(pairKey)),
      secret_(P256::RandomScalar()) {
  if (pairKey_.empty()) throw ArgumentError("A pairing key is needed", "pairKey");
  EC = P256::Encode(P256::Multiply(P256::G(), secret_));
}

std::optional<HubSecurity::SessionResult> HubSecurity::ControllerHandshake::OnReply(std::string_view eH,
                                                                                    std::string_view nH,
                                                                                    std::string_view proof) const {
  P256::Point theirs;
  // TryDecode refuses bytes that are no point of the curve, so SharedX multiplies only real points
  // by the secret.
  if (nH.size() != NonceSize || !P256::TryDecode(eH, theirs)) return std::nullopt;
  const std::string transcript = SessionTranscript(controllerId_, headsetId_, EC, eH, NC, nH);
  // The transcript is built from our own EC and NC and the received `eH` and `nH`. If either side
  // saw other values, or holds another pairing key, the proof doesn't match and no keys are
  // derived.
  if (!Hkdf::FixedTimeEquals(HubSecurity::Proof(pairKey_, HeadsetSide, transcript), std::string(proof))) {
    return std::nullopt;
  }
  const auto [there, back] = SessionKeys(SharedX(theirs, secret_), pairKey_, transcript);
  return SessionResult{HubSecurity::Proof(pairKey_, ControllerSide, transcript),
                       FrameCipher(there, Direction::ControllerToHeadset),
                       FrameCipher(back, Direction::HeadsetToController)};
}

HubSecurity::HeadsetHandshake::HeadsetHandshake(const std::string& controllerId, const std::string& headsetId,
                                                std::string pairKey, std::string_view eC, std::string_view nC)
    : NH(Hkdf::Random(NonceSize)), pairKey_(std::move(pairKey)) {
  const BigNumber secret = P256::RandomScalar();
  EH = P256::Encode(P256::Multiply(P256::G(), secret));
  P256::Point theirs;
  // A bad point or nonce doesn't throw but leaves Valid false and Proof empty, and OnConfirm then
  // refuses. An invalid id does throw, from RequireId below.
  if (nC.size() != NonceSize || !P256::TryDecode(eC, theirs)) return;
  transcript_ = SessionTranscript(RequireId(controllerId), RequireId(headsetId), eC, EH, nC, NH);
  Proof = HubSecurity::Proof(pairKey_, HeadsetSide, transcript_);
  // The keys are derived now because `secret` ends with this constructor. They stay inside until
  // OnConfirm has seen the controller's proof.
  keys_ = SessionKeys(SharedX(theirs, secret), pairKey_, transcript_);
  Valid = true;
}

std::optional<HubSecurity::HeadsetHandshake::Ciphers> HubSecurity::HeadsetHandshake::OnConfirm(
    std::string_view controllerProof) const {
  if (!Valid) return std::nullopt;
  const std::string expected = HubSecurity::Proof(pairKey_, ControllerSide, transcript_);
  if (!Hkdf::FixedTimeEquals(expected, std::string(controllerProof))) return std::nullopt;
  // Mirrors the controller's result: the first key, which it sends with, is the one to receive
  // with here.
  return Ciphers{FrameCipher(keys_[0], Direction::ControllerToHeadset),
                 FrameCipher(keys_[1], Direction::HeadsetToController)};
}

// ---- frames

HubSecurity::FrameCipher::FrameCipher(std::string key, Direction direction, uint64_t counter)
    : key_(std::move(key)), aad_(FrameLabel), counter_(counter) {
  if (key_.size() != KeySize) throw ArgumentError("32-byte key needed", "key");
  // The associated data is "QHF1" and a byte of 1 or 2 for the direction, so a frame sent back to
  // its sender fails authentication.
  aad_ += static_cast<char>(direction);
}

std::string HubSecurity::FrameCipher::Nonce() const {
  std::string nonce(4, '\0');
  // Four zero bytes, then the counter with its lowest byte first: 258 gives 2, 1 and six zeros.
  // Both sides compute this, so the frame doesn't carry it.
  for (int shift = 0; shift < 64; shift += 8) nonce += static_cast<char>(counter_ >> shift & 255);
  return nonce;
}

std::string HubSecurity::FrameCipher::Seal(std::string_view plaintext) {
  // Stops before the counter could wrap to 0, which would use the first nonce again under the same
  // key.
  if (counter_ == UINT64_MAX) throw std::logic_error("Session exhausted");
  std::string sealed = ChaCha20Poly1305::Seal(key_, Nonce(), aad_, plaintext);
  ++counter_;
  return sealed;
}

std::optional<std::string> HubSecurity::FrameCipher::Open(std::string_view frame) {
  std::optional<std::string> opened = ChaCha20Poly1305::Open(key_, Nonce(), aad_, frame);
  // A frame that doesn't open leaves the count alone, so the one sealed with this number still
  // can. One that has opened won't open again, as the count has moved on.
  if (opened) ++counter_;
  return opened;
}

}  // namespace Quelt::HeadsetHub::Crypto
