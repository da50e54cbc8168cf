/*
 * Measures the wait from starting a space online until its room is there. EnterAgain goes in and
 * home four times and returns the best time, for two different spaces. The cold measure builds a
 * space of its own, with files behind it, and enters it once. Results are in seconds, and the
 * longest frames go to stderr.
 */
#include <cstdio>

#include "app/network/Multiplayer.h"
#include "base/Random.h"
#include "base/data/Files.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Account.h"

// From the click on a space to the first frame in its room, with everything on this device already.
static double EnterAgain(std::string_view title) {
  Visitor mila;
  TPScene scene = mila.FindScene(title);
  double best = 1e9;
  for (int visit = 0; visit < 4; ++visit) {
    double seconds = Quickest(1, [&] {
      mila.Row(scene).startOnlineDirectly();
      if (!mila.Arrive()) std::fprintf(stderr, "Not in the room\n");
    });
    // The first visit is left out, as it may still have to fetch what the later ones find on the
    // device.
    if (visit) best = std::min(best, seconds);
    std::fprintf(stderr, "Visit %d: %.2f s, the longest frame %.0f ms\n", visit, seconds,
                 std::exchange(mila.longestFrame, 0) * 1000);
    if (!mila.GoHome()) std::fprintf(stderr, "Not home\n");
  }
  return best;
}
MEASURE("enter.warm", "s", Alone) { return EnterAgain("Morning in the studio"); }
MEASURE("lesson.enter", "s") { return EnterAgain("The eight planets"); }

// The same with 200 files, 50 MB in all, that have to be fetched first. They belong to the scene without standing in
// it.
MEASURE("enter.cold", "s", Alone) {
  constexpr int Count = 200;
  Visitor mila;
  ServiceProcess& service = Visitor::Service();
  Json documents = Json::array();
  for (int i = 0; i < Count; ++i) {
    std::string name = "/assets/bench/" + std::to_string(i) + ".dat";
    // 250,000 bytes each. The same name serves as the path beside the certificate and as the end
    // of the file's address, so the two have to agree.
    Files::Write(service.Certificate().parent_path().string() + name, Secure::Bytes(50'000'000 / Count));
    documents.push_back({{"Titre", name}, {"Fichier", service.address() + name}, {"Type", "3D"}, {"Added", "0"}});
  }
  Web web;
  web.Trust(service.address(), service.Certificate());
  Account account = Account::SignIn(web, service.address(), "mila", "hello mila");
  TPScene like = mila.FindScene("Morning in the studio");
  Json made = account.Post(
      "/scenes/add",
      {{"idTp", *like.IdTPS}, {"Titre", "Many files"}, {"Environnement", "1"}, {"environnementUnity", "1"}});
  // Needs the id from the answer to the first post, so the scene is made before its documents are
  // saved.
  account.Post("/scenes/saveObjects", {{"Id", made["id"]}, {"Documents", documents}});
  TPScene scene = mila.FindScene("Many files");
  mila.longestFrame = 0;
  // Runs once only, since a second visit would no longer be cold.
  double seconds = Quickest(1, [&] {
    mila.Row(scene).startOnlineDirectly();
    mila.Accept([] { return Multiplayer::InRoom(); });
    std::fprintf(stderr, "The longest frame before the scene changes: %.0f ms\n", mila.longestFrame * 1000);
    if (!mila.Arrive()) std::fprintf(stderr, "Not in the room\n");
  });
  std::fprintf(stderr, "The longest frame of all: %.0f ms\n", mila.longestFrame * 1000);
  return seconds;
}
