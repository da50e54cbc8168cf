#pragma once
#include <functional>
#include <mutex>

#include "headsets/line/HubLine.h"

namespace Quelt::HeadsetHub {

// The trainer's end of a line to a headset. What it hears waits until it is taken; its calls may come from any thread.
class TrainerLine final : public HubLine {
 public:
  struct News {
    enum Kind { Hello, Paired, Opened, Refused, Status, Lost } kind;
    std::string text;  // the headset's id, the key, why, or the status as JSON
    std::string name;  // with Hello
  };
  using PictureTaker = std::function<void(std::string_view accessUnit, int64_t time, bool keyFrame)>;

  TrainerLine(int socket, NetLoop& loop, std::string trainerId, std::string trainerName);
  static std::shared_ptr<TrainerLine> To(int socket, NetLoop& loop, std::string trainerId, std::string trainerName);

  void Pair(const std::string& code);
  void Open(const std::string& key);
  void Tell(const std::string& json);
  void End();
  void SetPictures(PictureTaker taker);  // who is called on the line's thread
  std::vector<News> Take();

 private:
  void OnWord(HubWord word, const Fields& fields) override;
  void OnText(std::string_view text) override { Add({News::Status, std::string(text)}); }
  void OnPicture(std::string_view accessUnit, int64_t time, bool keyFrame) override;
  void OnLost(const std::string& why) override { Add({News::Lost, why}); }
  void Add(News news);
  template <class F>
  void OnLoop(F work) {
    loop().Do([self = std::static_pointer_cast<TrainerLine>(shared_from_this()), work] { work(*self); });
  }

  const std::string trainerId_, trainerName_;
  std::string headsetId_;
  std::optional<Crypto::HubSecurity::ControllerPairing> pairing_;
  std::optional<Crypto::HubSecurity::ControllerHandshake> opening_;
  std::optional<Crypto::HubSecurity::SessionResult> ready_;
  std::mutex lock_;
  std::vector<News> news_;
  PictureTaker pictures_;
};

}  // namespace Quelt::HeadsetHub
