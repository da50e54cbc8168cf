// The notebook that learners and hosts read, and the photos in it.
#include <unistd.h>

#include <cmath>
#include <fstream>

#include "app/Start.h"
#include "app/activity/clues/KitSettings.h"
#include "app/activity/kit/KitCamera.h"
#include "app/activity/kit/KitNotebook.h"
#include "app/activity/kit/KitNotebookPage.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/pdf/KitPdf.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/files/pictures/Davinci.h"
#include "base/Workers.h"
#include "engine/render/Camera.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"
#include "tests/support/rooms/Guest.h"
#include "tests/support/rooms/ServiceProcess.h"

using namespace Quelt::Creator;

namespace {

// Draws a 1280 by 720 picture and returns its JPEG bytes in a string. The seed shifts the first
// channel's ramp and the phase of the second channel's wave, so different seeds give different
// files.
std::string Jpeg(int seed) {
  Pixels picture(1280, 720);
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      uint8_t* dot = picture.At(x, y);
      // The cast wraps around: at x = 1279 the ramp is at 255, and with seed 19 it is 274, which
      // is stored as 18.
      dot[0] = static_cast<uint8_t>(x / 5 + seed);
      // The wave stays between 68 and 188, so this value fits into a byte for any seed.
      dot[1] = static_cast<uint8_t>(128 + 60 * std::sin(x * 0.05 + seed) * std::cos(y * 0.07));
      dot[2] = static_cast<uint8_t>(y / 3);
      dot[3] = 255;
    }
  }
  const std::vector<uint8_t> file = picture.EncodeJpeg(82);
  return {file.begin(), file.end()};
}

// The second number in statm is the count of resident pages. 25600 pages of 4096 bytes give 100.
// If the file can't be read, the answer is 0.
double Megabytes() {
  std::ifstream file("/proc/self/statm");
  double pages = 0, resident = 0;
  file >> pages >> resident;
  return resident * static_cast<double>(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

Task<std::string> Bring(std::string link) {
  // Made at the first call and kept for the rest of the process, so later requests cost no
  // encoding.
  static const std::vector<std::string> pictures = [] {
    std::vector<std::string> made;
    for (int i = 0; i < 20; ++i) made.push_back(Jpeg(i));
    return made;
  }();
  // Within a run the same link gets the same picture, while many links share one of the twenty.
  co_return pictures[std::hash<std::string>()(link) % pictures.size()];
}

}  // namespace

// One of a team of five finds a clue, until the others have heard: 99 of 100 times.
MEASURE("clue.team", "ms") {
  constexpr uint8_t Notice = 71;
  ServiceProcess service;
  Guests guests;
  guests.web.Trust(service.address(), service.Certificate());
  for (int i = 0; i < 5; ++i) {
    Guest& guest = guests.Add("Player");
    guest.Meet("room", "the room");
    guest.Connect(service.RoomAddress(), service.Ticket(guests.web, "player" + std::to_string(i)));
    // Each guest is in before the next one connects. The one at index 0 sends later on, the other
    // four listen.
    if (!guests.Until([&] { return guest.In(); })) return 1e9;
  }
  NoteClue clue{.id = "knife", .at = "2026-01-01T10:00:00Z", .byName = "Ada", .title = "A knife"};
  clue.text = std::string(400, 'x');
  // Written once before the clock starts, so building the JSON isn't part of the time.
  const std::string news = WriteJson({{"owner", "team-red"}, {"add", Record::ToTree(Notebook{.clues = {clue}})}});
  std::vector<double> times;
  for (int run = 0; run < 200; ++run) {
    // The wait below asks for exactly one message, and one left from the run before would fulfil
    // it at once.
    for (const Own<Guest>& guest : guests) guest->heard.clear();
    const double begun = NetLoop::Now();
    for (size_t i = 1; i < 5; ++i)
      guests.all[0]->client->post.RaiseTo(guests.all[i]->actor(), Notice, RoomList{"kit.team", news},
                                          Protocol::Keep::UntilHeard);
    if (!guests.Until([&] {
          return std::all_of(guests.begin() + 1, guests.end(), [](auto& guest) { return guest->heard.size() == 1; });
        }))
      return 1e9;
    times.push_back((NetLoop::Now() - begun) * 1000);
  }
  std::ranges::sort(times);
  // Of 200 sorted times, index 197 has two slower ones after it, so 198 of 200 runs took this long
  // or less.
  return times[197];
}

// Another of 300 entries is selected, until it is drawn.
MEASURE("notebook.show", "ms") {
  Stage stage{StartQuelt};
  Notebook book;
  for (int i = 0; i < 300; ++i) {
    book.clues.push_back({.id = "c" + std::to_string(i),
                          .at = "2026-01-01T10:00:00Z",
                          .title = "Clue " + std::to_string(i),
                          .text = "It says that the keeper left at midnight, with a lamp in his hand.",
                          .source = "Info card of Desk"});
  }
  // Merged before the page is made, so that the page starts with all 300 entries.
  KitNotebook::Edit().Merge(book);
  ::Canvas& canvas = CreatorUI::Canvas("Notebook", 1);
  Box& body = CreatorUI::Column(canvas, "Body", 0);
  body.SetAnchors({0, 0}, {1, 1});
  const Own<KitNotebookPage> page = Make<KitNotebookPage>(body);
  stage.Run(0.5);
  int chosen = 0;
  return Quickest(40,
                  [&] {
                    // The choice goes 1 to 11, then 0, then 1 again. Two calls in a row never pick
                    // the same entry, so there is a change to draw each time.
                    page->Select("clue:c" + std::to_string(++chosen % 12));
                    stage.Frame();
                  }) *
         1000;
}

// 20 notebooks with 50 photos each are looked through: how much memory that takes.
MEASURE("notebook.host", "MB") {
  Stage stage{StartQuelt};
  Davinci::Serve("https://bench.invalid/", &Bring);
  ::Canvas& canvas = CreatorUI::Canvas("Photos", 1);
  double before = 0;
  // 21 rounds for the 20 that count: the base is read after round 0 has been cleared away.
  for (int notebook = 0; notebook < 21; ++notebook) {
    if (notebook == 1) before = Megabytes();  // the first one warms up what all use
    Box& tiles = CreatorUI::Grid(canvas, "Tiles", {190, 150}, 10);
    std::vector<Ref<Image>> shown;
    for (int photo = 0; photo < 50; ++photo) {
      Image& frame = Quelt::UI::QueltUIFactory::Panel(tiles, "Picture", ColorRole::Surface, 8);
      // The number runs on through the rounds, from 0 to 1049, so no link comes twice and no round
      // can reuse a picture kept under its link.
      const std::string link = "https://bench.invalid/" + std::to_string(notebook * 50 + photo);
      shown.emplace_back(CreatorPicture::Show(frame, link, {.longest = 200, .covers = true}));
    }
    for (int frame = 0; frame < 5000; ++frame) {
      // Background work is finished before the frame, so that the frame can take up what came out
      // of it. The loop ends when all 50 pictures have a sprite, or after 5000 frames.
      Workers::Finish();
      stage.Frame();
      if (std::ranges::all_of(shown, [](const Ref<Image>& image) { return image->sprite() != nullptr; })) break;
    }
    // The tiles go before the next round starts, so what adds up is the memory that stays behind,
    // not what is on show.
    CreatorUI::Clear(canvas);
    stage.Frame();
  }
  return Megabytes() - before;
}

// Writes a whole document in each run: 200 entries of four lines and 50 photos. The JPEG is
// encoded outside the lambda and isn't timed.
MEASURE("notebook.pdf", "ms") {
  const std::string jpeg = Jpeg(1);
  const auto write = [&] {
    KitPdf pdf;
    for (int i = 0; i < 200; ++i) {
      pdf.Text("Clue number " + std::to_string(i), 11, KitPdf::Bold);
      pdf.Text("Traces  ·  Info card of Desk  ·  10:45", 8.5f, false, 0.45f);
      // Latin, Arabic and Chinese in one line, so text beyond Latin is timed too.
      pdf.Text("It was found below the old desk, where nobody had looked for years; مفتاح 线索", 10);
      pdf.Text("Ask Hugo", 9.5f, false, 0.3f, 12);
    }
    // The width and height passed along must be those that Jpeg draws.
    for (int i = 0; i < 50; ++i) pdf.Picture(jpeg, 1280, 720, 300, "The desk  ·  10:50");
    return pdf.Bytes().size();
  };
  return Quickest(8, write) * 1000;
}

// The longest frame after a photo was drawn, until it is in the notebook.
MEASURE("photo.take", "ms") {
  Stage stage{StartQuelt};
  stage.Add("Eye").Add<Camera>([](Camera& eye) { eye.node().tag = "MainCamera"; });
  stage.Run(0.2);
  std::vector<double> longest;
  for (int run = 0; run < 8; ++run) {
    const size_t before = QueltKit::Book().photos.size();
    // Nobody awaits the task. The frames below carry it on until the book has one more photo.
    KitCamera::Photograph().Forget();
    double most = 0;
    for (int frame = 0; frame < 2000 && QueltKit::Book().photos.size() == before; ++frame) {
      // Only the frame is timed. The sleep after it stays out of the number and leaves time to
      // other threads.
      most = std::max(most, Quickest(1, [&] { stage.Frame(); }));
      usleep(1000);
    }
    longest.push_back(most * 1000);
  }
  // Each shot gives its longest frame, and the smallest of these eight counts, so a stall from
  // outside during one shot doesn't decide the result.
  return *std::ranges::min_element(longest);
}
