#pragma once
#include <functional>
#include <memory>

#include "headsets/bridge/AdbServer.h"
#include "headsets/pictures/ScrcpyProtocol.h"
#include "rooms/net/NetLine.h"

namespace Quelt::HeadsetHub {

// Shows a headset's whole display, system windows included: puts the mirroring server there, starts it, and receives an
// H.264 stream of the raw picture. Key frames come with their parameters.
class MirrorLine final : NetLine::Owner, public std::enable_shared_from_this<MirrorLine> {
 public:
  struct Sockets {
    int shell = -1, stream = -1;
  };
  // Waits until it streams; make this call on a worker.
  static Reading<Sockets> Begin(const AdbServer& bridge, const std::string& serial, const StreamSettings& settings,
                                const CropRect& crop);
  static std::string ServerFile();  // its content; empty if it is missing or another one than it should be

  struct Taker {  // all on the loop's thread
    std::function<void(int width, int height)> size;
    std::function<void(std::string_view accessUnit, int64_t time, bool keyFrame)> picture;
    std::function<void()> end;
  };
  static std::shared_ptr<MirrorLine> Take(Sockets sockets, NetLoop& loop, Taker taker);
  MirrorLine(Sockets sockets, NetLoop& loop, Taker taker);
  ~MirrorLine();
  void End();  // from any thread

 private:
  void OnData(std::span<char> bytes) override;
  void OnEnd(NetLine::End how) override;
  void Read();

  NetLoop& loop_;
  const int shell_;
  NetLine line_;
  Taker taker_;
  std::string kept_, parameters_;
  bool begun_ = false;
};

}  // namespace Quelt::HeadsetHub
