#include <thread>

#include "base/Log.h"
#include "headsets/HubNames.h"
#include "headsets/pictures/FlatPicture.h"
#include "headsets/trainer/TrainerLine.h"
#include "tests/bench/Bench.h"
#include "tests/support/headsets/OwnBridge.h"

using namespace Quelt::HeadsetHub;
using Crypto::HubSecurity;

// From the code to the first sealed message, all that both sides compute.
MEASURE("group.pair", "ms") {
  return 1000 * Quickest(50, [] {
           HubSecurity::ControllerPairing trainer("desk-1", "visor.7", "004211");
           HubSecurity::HeadsetPairing worn("desk-1", "visor.7", "004211", trainer.PA());
           trainer.OnReply(worn.PB(), *worn.ConfirmB());
           const auto key = worn.OnConfirm(*trainer.ConfirmA);
           HubSecurity::ControllerHandshake mine("desk-1", "visor.7", *trainer.PairKey);
           HubSecurity::HeadsetHandshake theirs("desk-1", "visor.7", *key, mine.EC, mine.NC);
           auto line = mine.OnReply(theirs.EH, theirs.NH, *theirs.Proof);
           auto ciphers = theirs.OnConfirm(line->ControllerProof);
           Expect(ciphers->receive.Open(line->Send.Seal("ping")) == "ping", "The line doesn't work");
         });
}

// A picture of 960 x 592, 24 times a second: from when the headset's program has it until the trainer's side has
// decoded it, with the real bridge between them. 99 of 100 are quicker.
MEASURE("group.cast", "ms") {
  constexpr int Width = 960, Height = 592, Count = 300, Step = 1'000'000 / 24;
  const std::string key(32, 'k');
  OwnBridge bridge;
  PlayedHeadset headset({.id = "visor.7", .name = "Visor", .keys = {{"desk-1", key}}});
  const std::string serial = bridge.Attach(headset);
  NetLoop loop("trainer");
  const auto socket = bridge.server.Open(serial, std::string(HubSocket));
  Expect(bool(socket), socket.why);
  const auto line = TrainerLine::To(*socket, loop, "desk-1", "Mila");
  std::vector<double> sent(Count), took;
  std::mutex lock;
  VideoDecoder decoder;
  VideoPicture picture;
  line->SetPictures([&](std::string_view unit, int64_t time, bool) {
    if (!decoder.Decode(unit, time, picture)) return;
    std::lock_guard hold(lock);
    took.push_back(NetLoop::Now() - sent[static_cast<size_t>(picture.time / Step)]);
  });
  for (bool open = false; !open; std::this_thread::sleep_for(std::chrono::milliseconds(5))) {
    for (const auto& news : line->Take()) {
      if (news.kind == TrainerLine::News::Hello) line->Open(key);
      open = open || news.kind == TrainerLine::News::Opened;
    }
  }
  line->Tell(R"({"t":"quelt.cast.start"})");
  while (headset.service().watchers() == 0) std::this_thread::sleep_for(std::chrono::milliseconds(5));
  // Stripes that wander, as a view does whose wearer turns.
  std::vector<uint8_t> nv12(static_cast<size_t>(Width * Height * 3 / 2), 128);
  for (int i = 0; i < Count; ++i) {
    for (int y = 0; y < Height; ++y) {
      for (int x = 0; x < Width; ++x) {
        nv12[static_cast<size_t>(y * Width + x)] = static_cast<uint8_t>(40 + ((x + i * 9) * (y / 37 + 3) / 8 & 127));
      }
    }
    {
      std::lock_guard hold(lock);
      sent[static_cast<size_t>(i)] = NetLoop::Now();
    }
    if (i % 24 == 0) line->Tell(R"({"t":"ping"})");  // or the headset takes the trainer for gone
    headset.service().pushFrame(nv12, int64_t{i} * Step);
    std::this_thread::sleep_for(std::chrono::microseconds(Step));
  }
  line->End();
  loop.Stop();
  std::ranges::sort(took);
  std::fprintf(stderr, "%zu of %d pictures came; a headset that is behind leaves some out\n", took.size(), Count);
  return took[took.size() * 99 / 100] * 1000;
}

// The view, its lookup of 1280 x 800 and its seams, as after each change of the size.
MEASURE("group.lens", "ms") {
  return 1000 * Quickest(10, [] {
           const auto view = LensView::Build(&HeadsetLens::Quest3, FlatPicture::HFov, FlatPicture::VFov,
                                             FlatPicture::Yaw, FlatPicture::Pitch, false);
           FlatPicture(*view, 1280, 800);
         });
}
