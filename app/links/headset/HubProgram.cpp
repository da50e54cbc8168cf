/*
 * Runs the trainer's side from a terminal: it loads the stored keys, makes the group that deals
 * with the headsets, and gives the terminal what it needs from outside, such as a window for
 * pictures and a writer for PDF reports. Run returns once the terminal is done and both have been
 * taken down in order.
 */
#include "app/links/headset/HubProgram.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "app/activity/pdf/KitPdf.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/links/headset/HubKeys.h"
#include "app/links/headset/WatchWindow.h"
#include "base/Workers.h"
#include "base/data/Credentials.h"
#include "base/data/Files.h"
#include "base/data/Settings.h"
#include "base/words/Dates.h"
#include "headsets/trainer/HubTerminal.h"

using namespace Quelt::HeadsetHub;
using Quelt::UI::QueltLoc;

namespace {

// Names may be in any script.
struct Paper final : ReportPaper {
  Quelt::Creator::KitPdf pdf;
  void NewPage(float width, float height) override { pdf.Sheet(width, height); }
  void Text(float x, float y, float size, bool bold, const std::string& text) override {
    pdf.TextAt(x, y, text, size, bold, 0.17f);
  }
  void Rule(float fromX, float toX, float y) override { pdf.RuleAt(fromX, toX, y); }
};

// A variable that is set but empty counts as not set.
bool IsSet(const char* name) {
  const char* value = std::getenv(name);
  return value && *value;
}

// The CSV and the PDF report both take their headings from here, in this order.
std::vector<std::string> Columns() {
  std::vector<std::string> words;
  for (const char* column : {"headset", "model", "connected", "worn", "start", "end", "low", "apps", "scenes"}) {
    words.push_back(QueltLoc::Get("hub.report." + std::string(column)));
  }
  return words;
}

bool WritePaper(const SessionReport& report, const std::string& file) {
  // Draw gets views into these strings, so they must live until it returns.
  const std::vector<std::string> words = Columns();
  Paper paper;
  report.Draw(paper, QueltLoc::Get("hub.report.title"), std::vector<std::string_view>(words.begin(), words.end()));
  return Files::Write(file, paper.pdf.Bytes());
}

}  // namespace

int HubProgram::Run() {
  // Comes before keys.All() below, which reads from the credentials.
  Credentials::Prepare();
  const HubKeys keys("trainer");
  const char* account = std::getenv("USER");
  const std::string folder = Files::Data() + "/headsets";
  // With an error code given, a folder that can't be made doesn't throw and end the program here.
  std::error_code known;
  std::filesystem::create_directories(folder, known);
  // The callbacks hold `keys` by reference, so it must outlive the group.
  auto group = Make<HeadsetGroup>(HeadsetGroup::Setup{
      .id = keys.Id(),
      .name = Settings::Text("username", account ? account : ""),
      .keys = keys.All(),
      .keep = [&keys](const std::string& headset, const std::string& key) { keys.Keep(headset, key); },
      .numbers = keys.Numbers(),
      .keepNumber = [&keys](const std::string& headset, int number) { keys.KeepNumber(headset, number); },
      .bridge = AdbServer(),
      // Each run has its own: what an earlier one saved must outlive the next.
      .reportFile = folder + "/headsets-" + Dates::FormatLocal(Dates::Now(), "yyyyMMdd-HHmmss") + ".csv",
      .reportColumns = Columns(),
      .language = std::string(QueltLoc::Language())});
  if (!Credentials::Last()) {
    std::puts("No keyring runs on this machine: headsets must be paired again after each start.");
  }
  WatchWindow window;
  auto terminal = Make<HubTerminal>(
      *group, HubTerminal::Outside{
                  .show = [&](const VideoPicture& picture, const std::string& title) { window.Show(picture, title); },
                  .closed = [&] { return window.Closed(); },
                  .display = [] { return IsSet("DISPLAY") || IsSet("WAYLAND_DISPLAY"); },
                  .words = [](const std::string& key) { return QueltLoc::Get(key); },
                  .paper = &WritePaper,
                  .folder = folder});
  terminal->Run();
  // The terminal works on *group, so it goes first; the workers are finished after both.
  terminal = nullptr;
  group = nullptr;
  Workers::Finish();
  return 0;
}
