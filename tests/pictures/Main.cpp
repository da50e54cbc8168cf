#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "app/backend/access/ScenePermissionService.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "base/AlongGround.h"
#include "base/Workers.h"
#include "base/data/Settings.h"
#include "engine/device/Device.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/WordFaults.h"
#include "tests/support/app/Visitor.h"

namespace {

Picture* first = nullptr;

// What the caller wants instead of the screens and the language that each picture chooses.
struct Wanted {
  std::optional<Vector2> size;
  bool phone = false, changes = false, onlyWords = false;
  std::string language;
  std::string folder = "out/pictures/";
} wanted;

bool changing = false;  // the language, by `FindOldWords`

// Pictures may choose other letters or another language: it is changed back at once.
void Keep() {
  using Quelt::UI::QueltLoc, Quelt::UI::QueltUiScale;
  if (!wanted.language.empty() && !changing) QueltLoc::SetLanguage(wanted.language);
  if (!wanted.size || DeviceManager::IsMobile()) return;
  const QueltUiScale::Size letters = QueltUiScale::ForHeight(wanted.size->y);
  if (QueltUiScale::Current() != letters) QueltUiScale::Set(letters);
}

void Prepare(Start& start) {
  if (wanted.size) Screen::Set(*wanted.size);
  start.BeforeFirstScene([] {
    if (wanted.phone && DeviceManager::Ordered != DeviceManager::VR) {  // those of headsets stay what they are
      DeviceManager::Ordered = DeviceManager::MOBILE;                   // also for the one of the start screen
      Scenes::Kept().Add("Device").Add<DeviceManager>();
    }
    Keep();
    Quelt::UI::QueltLoc::Changed().Listen(Action<>(&Keep));
    Quelt::UI::QueltLoc::Changed().Listen(Action<>(&Quelt::UI::QueltToasts::DismissAll));  // said in the old one
    Quelt::UI::QueltUiScale::Changed().Listen(Action<>(&Keep));
  });
}

bool Want(std::string_view word) {
  int width = 0, height = 0;
  if (word == "phone") {
    wanted.size = {1600, 720};
    wanted.phone = true;
  } else if (std::sscanf(std::string(word).c_str(), "%dx%d", &width, &height) == 2) {
    wanted.size = {static_cast<float>(width), static_cast<float>(height)};
  } else if (word == "change") {
    wanted.changes = true;
  } else if (word == "words") {
    wanted.onlyWords = true;
  } else if (word == "fr" || word == "en") {
    setenv("LANG", word == "fr" ? "fr_FR.UTF-8" : "en_GB.UTF-8", 1);
    wanted.language = word;
  } else {
    return false;
  }
  wanted.folder += std::string(word) + "/";
  return true;
}

// Somebody changes the language while this is on the screen: lists what still speaks the old one.
void FindOldWords(const std::string& file) {
  using Quelt::UI::QueltLoc;
  Stage* stage = Stage::Now();
  if (!wanted.changes || !stage) return;
  const auto wait = [&] {
    for (int i = 0; i < 30; ++i) stage->LiveFrame();
  };
  changing = true;
  const std::string before = QueltLoc::Language();
  QueltLoc::SetLanguage(before == "fr" ? "en" : "fr");
  wait();
  if (const std::string old = OldWords(); !old.empty()) {
    std::filesystem::create_directories(wanted.folder);
    std::ofstream(wanted.folder + "old-words.txt", std::ios::app) << "\n" << file << "\n" << old;
  }
  QueltLoc::SetLanguage(before);
  changing = false;
  wait();
}

}  // namespace

Picture::Picture(const char* name, void (*draw)()) : name_(name), draw_(draw), next_(std::exchange(first, this)) {}

std::string Picture::Path(const std::string& file) {
  std::filesystem::create_directories(wanted.folder);
  if (const std::string faults = WordFaults(); !faults.empty())
    std::ofstream(wanted.folder + "words.txt", std::ios::app) << "\n" << file << "\n" << faults;
  return wanted.folder + file;
}

// Pictures put people where they stand. Whoever is no longer where they came in has walked there.
static void NoteWalks() {
  constexpr float Far = 1;  // metres
  const SpawnManager* arrival = SpawnManager::Instance.Get();
  const PlayerMovement* person = PlayerMovement::Instance();
  if (arrival && person && FlatDistance(arrival->spawnPosition.position, person->node().position()) > Far)
    Settings::SetInt("QUELT.KnowsHowToWalk", 1);
}

void Picture::Shoot(const std::string& file) {
  NoteWalks();                          // the next one shows it
  const std::string path = Path(file);  // it notes the faults of words, too
  if (!wanted.onlyWords) Frames::Picture().SavePng(path);
  FindOldWords(file);
}

// A phone keeps its shape, also among the pictures of desktops, and is one for whoever asks.
void Picture::SetSize(Vector2 size) {
  const bool isPhone = size.x > 2 * size.y;
  Screen::Set(isPhone && !wanted.phone ? size : wanted.size.value_or(size));
  Device::SetScreenSize(static_cast<int>(Screen::Size().x), static_cast<int>(Screen::Size().y));
  if (isPhone && !DeviceManager::IsMobile())
    Stage::Now()->Add("Device").Add<DeviceManager>(
        [](DeviceManager& device) { device.myDevice = DeviceManager::MOBILE; });
}

void Picture::OnDevice(bool phone) { SetSize(phone ? Vector2{1200, 540} : Vector2{1920, 1080}); }

void Picture::Edit(Visitor& who) {
  ScenePermissionService& rights = ScenePermissionService::Instance();
  rights.allowForMobile = true;
  rights.OnPermissionsResolved();
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  who.Run(0.5);
}

Node& Picture::InSight(Stage& stage, std::string_view part) {
  Node& node = stage.Shown(part);
  if (auto* list = node.parent()->Above<ScrollView>()) list->Show(node.Need<Box>(), 20);
  stage.Run(0.2);
  return stage.Shown(part);  // its window may have been filled anew
}

void Picture::Press(Visitor& who, std::string_view button) {
  Node& node = InSight(who.stage, button);
  if (auto* pressed = node.Get<Button>())
    pressed->clicked();
  else
    who.stage.Click(node);
  who.Run(0.3);
}

void Picture::TurnToThing(Visitor& who) {
  who.Run(1);                                        // until it is there
  if (Quelt::UI::QueltPhoneSize::IsPhone()) return;  // there, it has taken the place of the list
  who.stage.Hover("ModifyUI/Tabs");
  who.Run(1);
}

// What lies under the mouse lights up. Nobody has one on a phone.
static void TakeMouseAway(Stage& stage) {
  if (DeviceManager::IsMobile()) stage.MoveMouse({-50, -50});
}

void Picture::Save(Stage& stage, const std::string& name) {
  TakeMouseAway(stage);
  for (int i = 0; i < 60; ++i) {
    Workers::Finish();
    stage.Frame();
  }
  Shoot(name + ".png");
}

void Picture::Save(Visitor& who, const std::string& name, double after) {
  TakeMouseAway(who.stage);
  NoteWalks();
  who.Run(after);
  Shoot(name + ".png");
}

void Picture::SaveStrip(const std::string& file, const std::vector<Pixels>& pictures, int columns) {
  int width = pictures[0].width, height = pictures[0].height, rows = static_cast<int>(pictures.size()) / columns;
  Pixels strip(width * columns, height * rows);
  for (int i = 0; i < columns * rows; ++i) {
    const Pixels& picture = pictures[static_cast<size_t>(i)];
    for (int y = 0; y < height; ++y) {
      std::copy_n(picture.At(0, y), width * 4, strip.At(i % columns * width, (rows - 1 - i / columns) * height + y));
    }
  }
  strip.SavePng(Path(file));
}

bool Picture::InFrench() { return Quelt::UI::QueltLoc::Language() == "fr"; }

int Picture::DrawAll(const std::string& beginning) {
  std::vector<Picture*> chosen;
  for (Picture* picture = first; picture; picture = picture->next_) {
    if (std::string(picture->name_).starts_with(beginning)) chosen.push_back(picture);
  }
  std::sort(chosen.begin(), chosen.end(),
            [](const Picture* a, const Picture* b) { return std::strcmp(a->name_, b->name_) < 0; });
  int failed = 0;
  for (const Picture* picture : chosen) {
    std::printf("%s\n", picture->name_);
    try {
      picture->draw_();
    } catch (const std::exception& problem) {  // some need what this size or device hasn't: the others still come
      std::printf("%s ends early: %s\n", picture->name_, problem.what());
      ++failed;
    }
  }
  std::printf("The pictures are in %s\n", wanted.folder.c_str());
  return failed ? 1 : 0;
}

int main(int count, char** values) {
  // Mesa's software renderer frees fences that its own threads may still be unlocking: once in some thousand pictures,
  // that damages memory. Without such threads it can't happen.
  setenv("LP_NUM_THREADS", "0", 0);
  std::string beginning;
  for (int i = 1; i < count; ++i) {
    if (!Want(values[i])) beginning = values[i];
  }
  Stage::real = !wanted.onlyWords;  // nobody waits for what isn't drawn
  Stage::also = &Prepare;
  return Picture::DrawAll(beginning);
}
