/*
 * Holds the crypto of the hub to published vectors and then plays both ends of its protocols
 * against each other. The cipher, key derivation, curve and password exchange are checked on their
 * own first. On top of them come pairing, which turns a short code into a shared key, the
 * handshake, which proves that key on both sides and gives each end two ciphers, and the frames
 * sealed with these. Wrong input is expected to give either a refusal or an exception, and the
 * tests pin down which.
 */
#include <gtest/gtest.h>

#include "headsets/ArgumentError.h"
#include "headsets/crypto/ChaCha20Poly1305.h"
#include "headsets/crypto/Hkdf.h"
#include "headsets/crypto/HubSecurity.h"

using namespace Quelt::HeadsetHub;
using namespace Quelt::HeadsetHub::Crypto;

namespace {

// Gives the message of the exception that work throws, or an empty text when it throws none, so
// comparing with an empty text also tells whether anything was thrown at all.
template <class F>
std::string WhyNot(F work) {
  try {
    work();
  } catch (const std::exception& error) {
    return error.what();
  }
  return "";
}

struct Pair {
  std::string controller = "desk-1", headset = "visor.7";
  std::string key = std::string(32, 'k');
  struct Line {
    HubSecurity::SessionResult trainer;
    HubSecurity::HeadsetHandshake::Ciphers worn;
  };
  Line Connect() {
    // The order is fixed by what each step needs: the headset's side is built from EC and NC, its
    // proof goes into OnReply, and the controller's proof from there lets OnConfirm hand out the
    // ciphers. Both sides hold the same key, so each optional is filled.
    HubSecurity::ControllerHandshake mine(controller, headset, key);
    HubSecurity::HeadsetHandshake theirs(controller, headset, key, mine.EC, mine.NC);
    auto result = mine.OnReply(theirs.EH, theirs.NH, *theirs.Proof);
    auto ciphers = theirs.OnConfirm(result->ControllerProof);
    return {*result, *ciphers};
  }
};

}  // namespace

// The example of RFC 8439, section 2.8.2.
TEST(CipherTest, GivesWhatTheStandardSays) {
  const std::string key = Hkdf::Hex("808182838485868788898a8b8c8d8e8f909192939495969798999a9b9c9d9e9f");
  const std::string nonce = Hkdf::Hex("070000004041424344454647"), aad = Hkdf::Hex("50515253c0c1c2c3c4c5c6c7");
  const std::string text =
      "Ladies and Gentlemen of the class of '99: If I could offer you only one tip for the future, sunscreen would be "
      "it.";
  // Sealed text is as long as the plain text plus a tag of 16 bytes at its end, here 114 + 16 =
  // 130.
  const std::string sealed = ChaCha20Poly1305::Seal(key, nonce, aad, text);
  EXPECT_EQ(Hkdf::ToHex(sealed.substr(0, 16)), "d31a8d34648e60db7b86afbc53ef7ec2");
  EXPECT_EQ(Hkdf::ToHex(sealed.substr(text.size())), "1ae10b594f09e26a7e902ecbd0600691");
  EXPECT_EQ(ChaCha20Poly1305::Open(key, nonce, aad, sealed), text);
  // One bit is flipped in the first and last byte of the ciphertext, then in the last byte of the
  // tag. The buffer must keep its question marks, so the tag has to be checked before anything is
  // written out.
  for (size_t at : {size_t{0}, text.size() - 1, sealed.size() - 1}) {
    std::string changed = sealed, into(text.size(), '?');
    changed[at] = static_cast<char>(changed[at] ^ 1);
    EXPECT_FALSE(ChaCha20Poly1305::Open(key, nonce, aad, changed, std::span(into)));
    EXPECT_EQ(into, std::string(text.size(), '?')) << "nothing unproven is written";
  }
  EXPECT_EQ(ChaCha20Poly1305::Seal(key, nonce, {}, "").size(), 16u);
  EXPECT_EQ(ChaCha20Poly1305::Open(key, nonce, {}, ChaCha20Poly1305::Seal(key, nonce, {}, "")), "");
  EXPECT_FALSE(ChaCha20Poly1305::Open(key, nonce, {}, std::string(15, 'x')));
  std::string small(20, ' ');
  EXPECT_EQ(WhyNot([&] { ChaCha20Poly1305::Seal("short", nonce, aad, text); }), "Key must be 32 bytes");
  EXPECT_EQ(WhyNot([&] { ChaCha20Poly1305::Seal(key, "short", aad, text); }), "Nonce must be 12 bytes");
  EXPECT_EQ(WhyNot([&] { ChaCha20Poly1305::Seal(key, nonce, aad, text, std::span(small)); }), "Output too small");
}

// The first example of RFC 5869.
TEST(HkdfTest, GivesWhatTheStandardSays) {
  const std::string secret(22, '\x0b'), salt = Hkdf::Hex("000102030405060708090a0b0c");
  EXPECT_EQ(Hkdf::ToHex(Hkdf::Derive(secret, salt, Hkdf::Hex("f09d82478f0519d27ef4"), 42)),
            "3cb25f25faacd57a90434f64d0362f2a2d2d0a90cf1a5a4c5db02d56ecc4c5bf34007208d5b887185865");
  EXPECT_EQ(Hkdf::Extract({}, secret), Hkdf::Extract(std::string(32, '\0'), secret));
  EXPECT_EQ(Hkdf::Expand(secret, {}, 0), "");
  // Blocks are numbered in one byte, so 255 blocks of 32 bytes are the most: 8160 fits and 8161
  // would need block 256.
  EXPECT_EQ(Hkdf::Expand(secret, {}, 8160).size(), 8160u);
  EXPECT_THROW(Hkdf::Expand(secret, {}, 8161), ArgumentError);
  EXPECT_THROW(Hkdf::Expand(secret, {}, -1), ArgumentError);
  EXPECT_EQ(Hkdf::Hex("0X0a ff\r\n"), "\x0a\xff");
  EXPECT_EQ(WhyNot([] { Hkdf::Hex("abc"); }), "Odd hex length");
  EXPECT_NE(WhyNot([] { Hkdf::Hex("zz"); }), "");
  // Two absent values don't count as equal, so a proof that never came can't match another that is
  // missing too.
  EXPECT_FALSE(Hkdf::FixedTimeEquals(std::nullopt, std::nullopt));
  EXPECT_TRUE(Hkdf::FixedTimeEquals("", ""));
  EXPECT_FALSE(Hkdf::FixedTimeEquals("a", "ab"));
}

TEST(CurveTest, KnowsItsPoints) {
  const P256::Point& g = P256::G();
  const std::string whole = P256::Encode(g);
  P256::Point read;
  ASSERT_TRUE(P256::TryDecode(whole, read));
  EXPECT_EQ(read, g);
  // Y of the base point is odd.
  ASSERT_TRUE(P256::TryDecode("\x03" + whole.substr(1, 32), read));
  EXPECT_EQ(read, g);
  ASSERT_TRUE(P256::TryDecode("\x02" + whole.substr(1, 32), read));
  EXPECT_EQ(read, P256::Negate(g));
  std::string off = whole;
  off.back() = static_cast<char>(off.back() ^ 1);
  // In turn: a Y that is off the curve, an uncompressed prefix with X alone, no prefix, nothing,
  // the one-byte form of infinity, and an X equal to P, which must be refused and not reduced to
  // 0.
  for (const std::string& bad : {off, "\x04" + whole.substr(1, 32), whole.substr(1), std::string(),
                                 std::string(1, '\0'), "\x02" + P256::ToBytes32(P256::P())}) {
    EXPECT_FALSE(P256::TryDecode(bad, read)) << Hkdf::ToHex(bad);
  }
  EXPECT_TRUE(P256::Multiply(g, P256::N()).IsInfinity);
  EXPECT_TRUE(P256::Multiply(g, 0).IsInfinity);
  EXPECT_EQ(P256::Multiply(g, 3), P256::Add(g, P256::Add(g, g)));
  EXPECT_TRUE(P256::Add(g, P256::Negate(g)).IsInfinity);
  EXPECT_FALSE(P256::IsOnCurve({1, 1}));
  EXPECT_EQ(WhyNot([] { P256::Encode(P256::Point::Infinity()); }), "Cannot encode the point at infinity");
  // This is 2 to the power of 256, the smallest number that needs 33 bytes.
  EXPECT_EQ(WhyNot([] { P256::ToBytes32(P256::Parse("01" + std::string(64, '0'))); }), "Value too large");
  EXPECT_EQ(P256::ToBytes32(0), std::string(32, '\0'));
}

// The first example of RFC 9382 for this curve.
TEST(Spake2Test, GivesWhatTheStandardSays) {
  const BigNumber w = P256::Parse("2ee57912099d31560b3a44b1184b9b4866e904c49d12ac5042c97dca461b1a5f");
  // The last argument fixes the secret scalar, which makes the messages repeatable; the next test
  // leaves it out.
  Spake2 a(Spake2::Role::A, "server", "client", w,
           P256::Parse("43dd0fd7215bdcb482879fca3220c6a968e66d70b1356cac18bb26c84a78d729"));
  Spake2 b(Spake2::Role::B, "server", "client", w,
           P256::Parse("dcb60106f276b02606d8ef0a328c02e4b629f84f89786af5befb0bc75b6e66be"));
  EXPECT_EQ(Hkdf::ToHex(a.Message()),
            "04a56fa807caaa53a4d28dbb9853b9815c61a411118a6fe516a8798434751470f9010153ac33d0d5f2047ffdb1a3e42c9b4e6be662"
            "766e1eeb4116988ede5f912c");
  EXPECT_FALSE(a.VerifyPeer("early"));
  ASSERT_TRUE(a.Finish(b.Message()) && b.Finish(a.Message()));
  EXPECT_EQ(Hkdf::ToHex(*a.Ke()), "0e0672dc86f8e45565d338b0540abe69");
  EXPECT_EQ(a.Ke(), b.Ke());
  EXPECT_EQ(Hkdf::ToHex(*a.MyConfirmation()), "58ad4aa88e0b60d5061eb6b5dd93e80d9c4f00d127c65b3b35b1b5281fee38f0");
  EXPECT_EQ(Hkdf::ToHex(*b.MyConfirmation()), "d3e2e547f1ae04f2dbdbf0fc4b79f8ecff2dff314b5d32fe9fcef2fb26dc459b");
  EXPECT_TRUE(a.VerifyPeer(b.MyConfirmation()) && b.VerifyPeer(a.MyConfirmation()));
  EXPECT_FALSE(a.VerifyPeer(std::nullopt));
  EXPECT_EQ(WhyNot([&] { a.Finish(b.Message()); }), "Already finished");
}

TEST(Spake2Test, RefusesAShareThatHidesNothing) {
  const BigNumber w = Spake2::PasswordScalar("123456", "a", "b");
  Spake2 a(Spake2::Role::A, "a", "b", w);
  // B's share is its own point plus w times N, and A takes w times N off again. A share of just w
  // times N leaves infinity whatever A's own scalar is, so Finish must refuse it.
  EXPECT_FALSE(a.Finish(P256::Encode(P256::Multiply(Spake2::NPoint(), w))));
  EXPECT_FALSE(a.Finish("nonsense"));
  Spake2 b(Spake2::Role::B, "a", "b", w);
  EXPECT_TRUE(a.Finish(b.Message())) << "another share may follow";
  EXPECT_NE(w, Spake2::PasswordScalar("123456", "a", "c"));
}

TEST(HubSecurityTest, PairsWhoKnowTheCode) {
  struct Case {
    const char *headsetId, *code;
    bool pairs;
  };
  for (const Case& one :
       {Case{"visor.7", "004211", true}, {"visor.7", "004212", false}, {"visor.8", "004211", false}}) {
    HubSecurity::ControllerPairing trainer("desk-1", "visor.7", "004211");
    HubSecurity::HeadsetPairing worn("desk-1", one.headsetId, one.code, trainer.PA());
    ASSERT_TRUE(worn.Valid());
    EXPECT_EQ(trainer.OnReply(worn.PB(), *worn.ConfirmB()), one.pairs);
    // After a failure ConfirmA is empty and a question mark goes in its place; OnConfirm then
    // gives nothing, which equals the empty PairKey. After a success both sides hold the same key.
    EXPECT_EQ(worn.OnConfirm(trainer.ConfirmA.value_or("?")), trainer.PairKey);
    EXPECT_EQ(trainer.PairKey.has_value(), one.pairs);
  }
  EXPECT_FALSE(HubSecurity::HeadsetPairing("desk-1", "visor.7", "004211", "no share").Valid());
}

TEST(HubSecurityTest, RefusesWrongIdsAndCodes) {
  const std::string longest(64, 'a');
  for (const std::string& good : {longest, std::string("a-b.c_9")}) EXPECT_TRUE(HubSecurity::IsValidId(good));
  for (const std::string& bad :
       {longest + "a", std::string(), std::string("a b"), std::string("a:b"), std::string("a/b"), std::string("é")}) {
    EXPECT_EQ(WhyNot([&] { HubSecurity::RequireId(bad); }), "Invalid hub id") << bad;
  }
  for (const char* bad : {"12345", "1234567", "12a456"}) {
    EXPECT_EQ(WhyNot([&] { HubSecurity::ControllerPairing("a", "b", bad); }), "The code must be 6 digits") << bad;
  }
  EXPECT_TRUE(HubSecurity::IsValidCode(HubSecurity::NewPairingCode()));
}

TEST(HubSecurityTest, TalksOnlyWithWhoHasTheKey) {
  Pair pair;
  HubSecurity::ControllerHandshake mine(pair.controller, pair.headset, pair.key);
  HubSecurity::HeadsetHandshake theirs(pair.controller, pair.headset, pair.key, mine.EC, mine.NC);
  HubSecurity::HeadsetHandshake stranger(pair.controller, pair.headset, std::string(32, 's'), mine.EC, mine.NC);
  // Refused replies must leave mine usable: three fail here before the true one is accepted.
  EXPECT_FALSE(mine.OnReply(stranger.EH, stranger.NH, *stranger.Proof));
  EXPECT_FALSE(mine.OnReply(theirs.EH, theirs.NH.substr(1), *theirs.Proof));
  EXPECT_FALSE(mine.OnReply(theirs.EH.substr(1), theirs.NH, *theirs.Proof));
  const auto result = mine.OnReply(theirs.EH, theirs.NH, *theirs.Proof);
  ASSERT_TRUE(result);
  // An old proof opens no new line.
  HubSecurity::HeadsetHandshake later(pair.controller, pair.headset, pair.key, mine.EC, mine.NC);
  EXPECT_FALSE(later.OnConfirm(result->ControllerProof));
  EXPECT_TRUE(theirs.OnConfirm(result->ControllerProof));
  EXPECT_FALSE(HubSecurity::HeadsetHandshake(pair.controller, pair.headset, pair.key, mine.EC, "short").Valid);
}

TEST(HubSecurityTest, OpensEachFrameOnceAndInOrder) {
  auto [trainer, worn] = Pair().Connect();
  const std::string first = trainer.Send.Seal("pause"), second = trainer.Send.Seal("resume");
  // A refused frame must not move the counter on, or first could no longer be opened below. Of
  // four attempts two succeed, hence the count of 2.
  EXPECT_FALSE(worn.receive.Open(second)) << "one is missing before it";
  EXPECT_EQ(worn.receive.Open(first), "pause");
  EXPECT_FALSE(worn.receive.Open(first)) << "once is enough";
  EXPECT_EQ(worn.receive.Open(second), "resume");
  EXPECT_EQ(worn.receive.Counter(), 2u);
  EXPECT_EQ(trainer.Receive.Open(worn.send.Seal("worn")), "worn");
  EXPECT_FALSE(trainer.Receive.Open("short"));
  // Starts at the highest counter, so no next number is left; wrapping to 0 would use numbers
  // again under the same key.
  HubSecurity::FrameCipher last(std::string(32, 'k'), HubSecurity::Direction::ControllerToHeadset, UINT64_MAX);
  EXPECT_EQ(WhyNot([&] { last.Seal("too many"); }), "Session exhausted");
  EXPECT_EQ(WhyNot([] { HubSecurity::FrameCipher("short", HubSecurity::Direction::ControllerToHeadset); }),
            "32-byte key needed");
}
