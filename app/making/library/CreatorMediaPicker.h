#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "base/Task.h"
#include "base/data/Json.h"

namespace Quelt::Creator {

// Lets the creator choose one of their files: a picture, a sound, a film, a model or a document, or send a new one.
//
//   CreatorMediaPicker::Pick("IMG", {this, [this](const std::string& link, const std::string& name) { ... }});
class CreatorMediaPicker final : public Object {
 public:
  using Chosen = Action<const std::string&, const std::string&>;
  struct Kind {
    std::string_view type, icon, titleKey, emptyKey, tipKey;
    std::vector<std::string> extensions;
    uint64_t most;                                                              // bytes
    std::string_view listTexts = "creator.media", sendTexts = "creator.media";  // what its sentences begin with
  };
  static void Pick(std::string_view type, Chosen chosen);  // never called when they change their mind
  static void PickAmbient(Chosen chosen);                  // a sound that one hears all around
  static void Close();
  static const Kind& KindOf(std::string_view type);  // pictures, where there is no such type

 private:
  static void Show(std::string_view type, const Kind& kind, std::string name, Vector2 size, int order, Chosen chosen);
  std::string ListText(std::string_view end) const { return std::string(kind_->listTexts).append(end); }
  std::string SendText(std::string_view end) const { return std::string(kind_->sendTexts).append(end); }
  struct File {
    std::string link, title, name;  // the name is never empty
  };
  Task<> List();
  Task<> Upload(std::string path);
  void Fill();
  void AddPictures(Node& list);
  void Choose(const std::string& link, const std::string& name);

  Own<CreatorModal> modal_;
  const Kind* kind_ = nullptr;
  std::string type_;
  Chosen chosen_;
  bool picked_ = false;
  std::vector<File> files_;
  std::vector<std::pair<std::string, Ref<Node>>> shown_;  // by their words
};

}  // namespace Quelt::Creator
