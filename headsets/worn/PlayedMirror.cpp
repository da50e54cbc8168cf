/*
 * Streams the played display as H.264 in scrcpy's format. Start notes the command and a socket
 * name made from its scid, Connect takes one client under that name, and from then on the hub
 * service's pictures are drawn, encoded and sent as packets. The stream, the name and the shell's
 * end belong to the mirror's loop, while drawing and encoding run on the service's thread for
 * pictures.
 */
#include "headsets/worn/PlayedMirror.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>

#include "base/Numbers.h"
#include "base/Text.h"
#include "headsets/BigEndian.h"
#include "headsets/pictures/H264Nal.h"
#include "headsets/pictures/VideoEncoder.h"
#include "headsets/worn/HeadsetDisplay.h"
#include "rooms/net/NetLine.h"

namespace Quelt::HeadsetHub {

namespace {

std::string Option(const std::string& command, const std::string& name) {
  for (const std::string& word : Text::Split(command, " ")) {
    if (word.starts_with(name + "=")) return word.substr(name.size() + 1);
  }
  return "";
}

}  // namespace

class PlayedMirror::Stream final : public NetLine::Owner, public std::enable_shared_from_this<Stream> {
 public:
  Stream(PlayedMirror& mirror, int socket, const std::string& command)
      : mirror_(mirror), line_(socket, nullptr, false), display_(Display(command)) {
    // A rate that the command leaves out or gives unreadably becomes 30 pictures a second, or 8
    // megabits below.
    const int fps = Numbers::ParseInt(Option(command, "max_fps")).value_or(30);
    const int bits = Numbers::ParseInt(Option(command, "video_bit_rate")).value_or(8'000'000);
    encoder_ = std::make_unique<VideoEncoder>(display_.width(), display_.height(), fps, bits / 1'000'000);
  }
  void Begin() {
    line_.Join(mirror_.loop_, *this);
    std::string name = "Played headset";
    name.resize(ScrcpyProtocol::DeviceNameLength);
    line_.Write(std::string(1, '\0') + name + BigEndian::Write(ScrcpyProtocol::CodecH264, 4) +
                BigEndian::Write(1u << 31, 4) + BigEndian::Write(static_cast<uint64_t>(display_.width()), 4) +
                BigEndian::Write(static_cast<uint64_t>(display_.height()), 4));
  }
  void Cut() { line_.Cut(); }

  void Show(const HubService::Picture& picture) {  // on the service's thread for pictures
    const std::string raw = display_.Draw(picture.nv12, picture.width, picture.height);
    // The first picture is asked for as a key frame, since a decoder can't begin without one.
    encoder_->Encode(raw, picture.time, std::exchange(first_, false),
                     [this](std::string_view unit, int64_t time, bool key) { Send(std::string(unit), time, key); });
  }

 private:
  static HeadsetDisplay Display(const std::string& command) {
    const HeadsetLens& lens = HeadsetLens::Quest3;
    CropRect part{lens.DisplayWidth, lens.DisplayHeight, 0, 0}, asked;
    const std::string crop = Option(command, "crop");
    // The crop counts only if all four numbers are there; otherwise the whole display stays.
    if (std::sscanf(crop.c_str(), "%d:%d:%d:%d", &asked.Width, &asked.Height, &asked.X, &asked.Y) == 4) part = asked;
    const int most = Numbers::ParseInt(Option(command, "max_size")).value_or(0),
              longer = std::max(part.Width, part.Height);
    const double scale = most > 0 ? std::min(1.0, static_cast<double>(most) / longer) : 1;
    // Shrinks but never enlarges, and rounds down to multiples of 8: with max_size 1000 a part of
    // 2000 x 1500 becomes 1000 x 744.
    const auto side = [&](int pixels) { return std::max(static_cast<int>(pixels * scale) / 8 * 8, 8); };
    return {lens, part, side(part.Width), side(part.Height)};
  }

  void Send(std::string unit, int64_t time, bool key) {
    std::string packets;
    if (key) {  // the parameters go ahead in a packet of their own
      std::vector<H264Nal::Unit> units;
      H264Nal::Split(unit, units);
      std::string sequence, picture;
      if (H264Nal::TryGetParameterSets(unit, units, sequence, picture)) {
        const std::string code = BigEndian::Write(1, 4), sets = code + sequence + code + picture;
        packets = BigEndian::Write(uint64_t{1} << 62, 8) + BigEndian::Write(sets.size(), 4) + sets;
      }
    }
    // A packet is 8 bytes of time with bit 61 marking a key frame, 4 bytes of size, then the unit.
    packets += BigEndian::Write(static_cast<uint64_t>(time) | uint64_t{key} << 61, 8) +
               BigEndian::Write(unit.size(), 4) + unit;
    // Encoding happens on another thread, but the line belongs to the loop; self keeps the stream
    // until the write is done.
    mirror_.loop_.Do([self = shared_from_this(), packets = std::move(packets)] { self->line_.Write(packets); });
  }

  void OnData(std::span<char>) override {}
  void OnEnd(NetLine::End) override {
    // The display's callback and stream_ both let go of the stream below, so self holds it until
    // this returns. Closing the shell's end tells whoever started the server that it is over.
    const auto self = shared_from_this();
    mirror_.service_.SetDisplay(nullptr);
    close(std::exchange(mirror_.shell_, -1));
    mirror_.loop_.Bury(std::exchange(mirror_.stream_, nullptr));
  }

  PlayedMirror& mirror_;
  NetLine line_;
  HeadsetDisplay display_;
  std::unique_ptr<VideoEncoder> encoder_;
  bool first_ = true;
};

PlayedMirror::~PlayedMirror() {
  // Pictures have to stop before the stream goes, and the loop before shell_ is closed from this
  // thread.
  service_.SetDisplay(nullptr);
  loop_.DoAndWait([this] {
    if (stream_) stream_->Cut();
    stream_.reset();
  });
  loop_.Stop();
  if (shell_ >= 0) close(shell_);
}

int PlayedMirror::Start(const std::string& command) {
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return -1;
  loop_.DoAndWait([&] {
    if (shell_ >= 0) close(shell_);
    shell_ = ends[1];
    command_ = command;
    name_ = "scrcpy_" + Option(command, "scid");
  });
  return ends[0];
}

int PlayedMirror::Connect(const std::string& name) {
  int ends[2] = {-1, -1};
  loop_.DoAndWait([&] {
    // On a refusal ends stays at -1, which is the answer. Clearing name_ below lets in one client
    // for each Start.
    if (name_ != name || stream_ || socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return;
    fcntl(ends[1], F_SETFL, O_NONBLOCK);
    name_.clear();
    stream_ = std::make_shared<Stream>(*this, ends[1], command_);
    stream_->Begin();
    service_.SetDisplay([stream = stream_](const HubService::Picture& picture) { stream->Show(picture); });
  });
  return ends[0];
}

}  // namespace Quelt::HeadsetHub
