/*
 * Measures the library of files in two ways: how long a large one takes to open and be counted,
 * and how long a large upload takes. The first signs in at a service in the test, opens the
 * library and runs frames until the index and a folder are there. The second writes a film to
 * disk, sends it to the service process and compares the memory of both processes before and
 * during that.
 */
#include <unistd.h>

#include <cstdio>
#include <fstream>

#include "app/backend/client/Login.h"
#include "app/backend/session/UserData.h"
#include "app/making/library/QueltMyAssets.h"
#include "base/data/Files.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/MoodyService.h"
#include "tests/support/app/SmallWeb.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Library;
using namespace Quelt::UI;

namespace {

// In MB: the most memory that a process has had since the last call.
double Peak(pid_t process) {
  // Linux gives VmHWM in kB, so 204800 becomes 200. Writing 5 to clear_refs sets that mark back to
  // what the process holds now, which is why each call starts a new period. If the status can't be
  // read, the result is 0.
  const std::string place = "/proc/" + std::to_string(process);
  double megabytes = 0;
  std::ifstream status(place + "/status");
  for (std::string line; std::getline(status, line);) {
    if (line.starts_with("VmHWM:")) megabytes = std::stod(line.substr(6)) / 1024;
  }
  std::ofstream(place + "/clear_refs") << 5;
  return megabytes;
}

// What a frame takes of the processor, whoever else uses it.
double FrameCost(Stage& stage) {
  auto now = [] {
    // This clock counts only the work of the calling thread, neither its waiting nor what other
    // threads do.
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
  };
  const double start = now();
  stage.Frame();
  return now() - start;
}

}  // namespace

// 10,000 files, from asking to the cards of a folder, with all folders counted.
MEASURE("library.read", "s") {
  MoodyService service;
  service.AddPerson("ada");
  service.AddFiles(10'000);
  Stage stage(StartQuelt);
  auto login = Login::Ask("/users/connect", {.Username = "ada", .Password = "secret of ada"});
  Expect(SmallWeb::Until(stage, [&] { return login.Done(); }) && login.Result().user, "Ada can't sign in");
  UserData::Instance->token = login.Result().user->token.value_or("");
  UserData::Instance->id = login.Result().user->Id.value_or("");
  stage.Run(1);
  double longest = 0, seconds = 0;
  // Opening is timed by itself and added to the seconds of the loop at the end.
  const double start = Quickest(1, [&] { QueltMyAssets::Open(); });
  QueltMyAssets::live->Go(AssetPlace::At("Folder 7"));
  auto ready = [] { return MediaLibrary::IndexReady() && QueltMyAssets::live->entries().size() >= 24; };
  // At the pace of a screen: what a frame leaves of its time passes for the others.
  while (!ready() && seconds < 30) {
    double cost = 0;
    const double frame = Quickest(1, [&] { cost = FrameCost(stage); });
    longest = std::max(longest, cost);
    // A frame of 5 ms sleeps for the other 11.7 and counts as 16.7; one of 40 ms doesn't sleep and
    // counts in full.
    if (frame < 1.0 / 60) usleep(static_cast<useconds_t>((1.0 / 60 - frame) * 1e6));
    seconds += std::max(frame, 1.0 / 60);
  }
  // These ten frames come after the cards are there. They can only raise the longest frame, not
  // the time returned.
  for (int i = 0; i < 10; ++i) longest = std::max(longest, FrameCost(stage));
  Expect(MediaLibrary::Index().size() == 10'000 && MediaLibrary::Folders().size() == 100, "Not all files are there");
  std::fprintf(stderr, "opening %.1f ms, longest frame %.1f ms\n", start * 1000, longest * 1000);
  return start + seconds;
}

// 200 MB to a service on the same machine, and what that takes of memory in both.
MEASURE("upload.film", "s") {
  Visitor mila;
  const std::string path = Files::Data() + "/film.mp4";
  {
    std::ofstream film(path, std::ios::binary);
    std::string block(1 << 20, '\0');
    uint32_t state = 1;
    // The top byte of a number that wraps at 32 bits: from state 1 the first byte is 60. The seed
    // is fixed, so the film is the same in each run.
    for (char& byte : block) byte = static_cast<char>((state = state * 1664525 + 1013904223) >> 24);
    for (int i = 0; i < 200; ++i) film << block;
  }
  const pid_t both[]{getpid(), Visitor::Service().process()};
  double before = 0, after = 0;
  for (pid_t process : both) {
    // The first call is only there to set the mark back; the second then reads what the process
    // holds now, not an old peak.
    Peak(process);
    before += Peak(process);
  }
  double sent = 0;
  const auto start = std::chrono::steady_clock::now();
  const double seconds = Quickest(1, [&] {
    Sending how{Action<float>([&](float done) {
      // Keeps only the first moment at which all is sent; the whole time also holds what the
      // service does until it has answered.
      if (done >= 1 && sent == 0)
        sent = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    })};
    auto sending = MediaLibrary::Add({"film.mp4", path}, "Film", "", how);
    Expect(mila.Until([&] { return sending.Done(); }) && sending.Result(), "The film isn't stored");
  });
  for (pid_t process : both) after += Peak(process);
  std::fprintf(stderr, "sent after %.2f s, %.0f MB more memory, longest frame %.1f ms\n", sent, after - before,
               mila.longestFrame * 1000);
  return seconds;
}
