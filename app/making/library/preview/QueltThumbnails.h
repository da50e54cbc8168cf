#pragma once
#include <deque>
#include <map>

#include "app/files/downloads/QueltObjectKinds.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/files/Pixels.h"
#include "engine/interface/graphics/Image.h"

class Texture;

// Small pictures of models, films and sounds, for cards that have none from elsewhere. They are kept on this device;
// what is missing is photographed here, one after another.
//
//   QueltThumbnails::Show(model.OBJFile, picture, QueltThumbnails::Kind::Model);
class QueltThumbnails final : public Object {
 public:
  using Kind = Quelt::UI::QueltObjectKinds::Kind;
  static constexpr int Size = 256;           // pixels
  static constexpr double VideoSeconds = 1;  // into the film
  static constexpr double Patience = 6;      // seconds for a film to open, and then to show something
  static constexpr int Attempts = 2;         // in one run
  static constexpr size_t RememberAtMost = 160;

  // At once where it is at hand. An image that has asked for something else since, or got it, keeps that.
  static void Show(const std::string& link, Image& target, Kind kind);
  static void Known(const std::string& link, const std::string& picture);  // the backend has one, there
  static void Store(const std::string& link, const std::string& bytes);
  static Task<std::string> Photograph(std::string path);  // a PNG of a model's file; empty where it shows nothing
  static inline PerRun<Event<const std::string&, const std::string&>> Photographed;  // the model's link, and the file

  static size_t RememberedCount() { return Now().made_.size(); }
  static std::string Folder();
  static std::string File(const std::string& link, bool video);

 private:
  struct Want {
    std::string link;
    Ref<Image> target;
    Own<Sprite> before;  // what it showed then
    Kind kind;
  };
  struct Thumb {
    Own<Sprite> sprite;
    int64_t shown;
  };
  static QueltThumbnails& Now();
  void Add(Want want);
  Own<Sprite> Recall(const std::string& link);
  Own<Sprite> Remember(const std::string& link, const Pixels& picture);
  Own<Sprite> Read(const std::string& link, bool video);
  void Apply(const Want& want, const Own<Sprite>& sprite);
  Task<> Work();
  Task<> Bring(Want want);
  Task<Own<Sprite>> Fetch(std::string link, std::string picture);
  Task<Own<Sprite>> Shot(std::string link, std::string path);
  Task<Own<Sprite>> Frame(std::string link, std::string path);
  Task<Own<Sprite>> Heard(std::string link, std::string path);
  Own<Sprite> Keep(const std::string& link, const Pixels& picture, bool video);

  std::map<std::string, std::string> onBackend_;
  std::map<std::string, Thumb> made_;
  std::map<std::string, int> tried_;        // in vain
  std::map<uint32_t, std::string> wanted_;  // by target: what it asked for last
  std::deque<Want> waiting_;
  int64_t shows_ = 0;
  bool working_ = false;
};
