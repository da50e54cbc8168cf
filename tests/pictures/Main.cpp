#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <utility>
#include <vector>

#include "app/interface/kit/DeviceManager.h"
#include "base/Workers.h"
#include "engine/device/Device.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

namespace {
Picture* first = nullptr;
}

Picture::Picture(const char* name, void (*draw)()) : name_(name), draw_(draw), next_(std::exchange(first, this)) {}

std::string Picture::Path(const std::string& file) {
  std::filesystem::create_directories("out/pictures");
  return "out/pictures/" + file;
}

void Picture::SetSize(Vector2 size) {
  Screen::Set(size);
  Device::SetScreenSize(static_cast<int>(size.x), static_cast<int>(size.y));
}

void Picture::OnDevice(Stage& stage, bool phone) {
  Screen::Set(phone ? Vector2{1200, 540} : Vector2{1920, 1080});
  if (phone)
    stage.Add("Device").Add<DeviceManager>([](DeviceManager& device) { device.myDevice = DeviceManager::MOBILE; });
}

void Picture::Save(Stage& stage, const std::string& name) {
  for (int i = 0; i < 60; ++i) {
    Workers::Finish();
    stage.Frame();
  }
  Frames::Picture().SavePng(Path(name + ".png"));
}

void Picture::Save(Visitor& who, const std::string& name, double after) {
  who.Run(after);
  Frames::Picture().SavePng(Path(name + ".png"));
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

int Picture::DrawAll(const std::string& beginning) {
  std::vector<Picture*> chosen;
  for (Picture* picture = first; picture; picture = picture->next_) {
    if (std::string(picture->name_).starts_with(beginning)) chosen.push_back(picture);
  }
  std::sort(chosen.begin(), chosen.end(),
            [](const Picture* a, const Picture* b) { return std::strcmp(a->name_, b->name_) < 0; });
  for (const Picture* picture : chosen) {
    std::printf("%s\n", picture->name_);
    picture->draw_();
  }
  std::printf("The pictures are in out/pictures\n");
  return 0;
}

int main(int count, char** values) {
  Stage::real = true;
  return Picture::DrawAll(count > 1 ? values[1] : "");
}
