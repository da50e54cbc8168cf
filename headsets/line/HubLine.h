#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "headsets/crypto/HubSecurity.h"
#include "rooms/net/NetLine.h"

namespace Quelt::HeadsetHub {

// The messages before the line is encrypted; all later ones are sealed.
enum class HubWord : uint8_t {
  Hello = 1,     // the headset begins: its id, its name
  Pair,          // the trainer's id, their name, PA
  PairReply,     // PB, ConfirmB
  PairConfirm,   // ConfirmA
  Paired,        // the headset has kept the key
  Open,          // the trainer's id, EC, NC
  OpenReply,     // EH, NH, the headset's proof
  OpenConfirm,   // the controller's proof
  Opened,        // the line is sealed
  Refused,       // why
  Sealed = 100,  // a text or a picture, as the ciphers give it
};

// One line between a trainer's device and a headset, from either side: puts messages together, and seals and opens
// them once both have shaken hands. Lives on its loop's thread; ends by itself after a message that doesn't open,
// because no later one would.
class HubLine : NetLine::Owner, public std::enable_shared_from_this<HubLine> {
 public:
  using Fields = std::vector<std::string_view>;
  static constexpr size_t MostOpen = 4096, MostSealed = 8 << 20;  // bytes of a message
  static constexpr size_t MostWaiting = 512 << 10;                // pictures beyond that are left out

  HubLine(int socket, NetLoop& loop);  // call Begin once somebody owns it
  virtual ~HubLine() = default;
  void Begin();
  void Cut();

  void Say(HubWord word, std::initializer_list<std::string_view> fields);
  bool IsSealed() const { return send_.has_value(); }
  void SendText(std::string_view text);  // only once it is sealed, like pictures
  // False: the other side is behind, and this one was left out. After that it needs a key frame.
  bool SendPicture(std::string_view accessUnit, int64_t time, bool keyFrame);

 protected:
  virtual void OnBegin() {}
  virtual void OnWord(HubWord word, const Fields& fields) = 0;
  virtual void OnText(std::string_view text) = 0;
  virtual void OnPicture(std::string_view accessUnit, int64_t time, bool keyFrame) {}
  virtual void OnLost(const std::string& why) = 0;  // the last call; not after Cut
  void Seal(Crypto::HubSecurity::FrameCipher send, Crypto::HubSecurity::FrameCipher receive);
  NetLoop& loop() { return loop_; }

 private:
  void OnData(std::span<char> bytes) override;
  void OnEnd(NetLine::End how) override;
  bool Take(std::string_view message);
  void TakeSealed(std::string_view frame);
  void Lose(const std::string& why);

  NetLoop& loop_;
  NetLine line_;
  std::string kept_;
  std::optional<Crypto::HubSecurity::FrameCipher> send_, receive_;
  bool needsKey_ = false, over_ = false;
};

}  // namespace Quelt::HeadsetHub
