#pragma once
#include <deque>
#include <functional>
#include <map>
#include <mutex>

#include "headsets/worn/HubBridge.h"
#include "rooms/net/NetLoop.h"

namespace Quelt::HeadsetHub {

class VideoEncoder;

// The hub service of a played headset. Pairs with trainers who know the code, takes orders from those alone, and sends
// them the headset's status and pictures. Looks after what a trainer who has gone can no longer do: it ends a pause,
// and it ends the cast that nobody watches.
class HubService final : public HubBridge {
 public:
  static constexpr double CodeLasts = 120, CardShown = 5;                    // seconds
  static constexpr double PauseAlone = 30, LineSilent = 10, CastSilent = 2;  // seconds
  struct Setup {
    std::string id, name;
    std::map<std::string, std::string> keys;                                       // by the trainer's id
    std::function<void(const std::string& trainer, const std::string& key)> keep;  // called on the service's thread
    std::function<double()> clock = NetLoop::Now;
  };
  explicit HubService(Setup setup);
  ~HubService();

  int Connect();  // a socket that leads to it
  void ShowCode(const std::string& code);
  const Setup& setup() const { return setup_; }

  // Everything that the program pushes, also while no trainer casts it: for whoever plays the headset's display.
  struct Picture {
    std::string nv12;
    int width = 0, height = 0;
    int64_t time = 0;
  };
  using Taker = std::function<void(const Picture&)>;  // on a thread of its own
  void SetDisplay(Taker taker);                       // none: it is off, and nobody is called any more

  void start() override {}
  std::optional<std::string> poll() override;
  std::optional<std::string> pairingCode() override;
  std::string pairingFor() override;
  int watchers() override;
  void reportStatus(const std::string& json) override;
  void pushFrame(std::span<const uint8_t> nv12, int64_t time) override;

 private:
  void Check();  // twice a second: what is due by the clock
  class Line;
  struct Cast {
    int width = 960, height = 592, fps = 24;
    bool operator==(const Cast&) const = default;
  };
  void Obey(Line& line, std::string_view text);
  void Forget(Line& line);
  void Order(std::string json);
  void StartCast();
  void CountWatchers();
  void EncodeWaiting();
  bool Wanted() const { return casting_ > 0 || display_; }

  const Setup setup_;
  std::vector<std::shared_ptr<Line>> lines_;  // on the loop's thread alone

  std::mutex lock_;  // for all that follows
  std::map<std::string, std::string> keys_;
  std::deque<std::string> orders_;
  struct Code {
    std::string digits, pairer;
    double until = 0, shownUntil = 0;
    bool used = false;
  } code_;
  Cast cast_;
  int casting_ = 0, watchers_ = 0;
  bool paused_ = false;
  double heard_ = 0, pictured_ = 0;  // when a trainer and a picture were last there
  Picture waiting_;
  bool encoding_ = false, needsKey_ = true;
  Taker display_;

  std::unique_ptr<VideoEncoder> encoder_;  // both on the second thread alone
  int64_t keyed_ = 0;                      // when the last key frame was due
  NetLoop loop_{"hub service"}, pictures_{"hub pictures"};
};

}  // namespace Quelt::HeadsetHub
