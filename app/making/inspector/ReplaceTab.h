#pragma once
#include "app/making/panels/InspectorTab.h"
#include "base/PerRoom.h"
#include "base/Task.h"

namespace Quelt::Creator {

// Where a creator gives a thing another file of the same kind: a model, a picture, a film, a sound or a PDF. All else
// about it stays, and so does what scripts and tasks know of it.
class ReplaceTab final : public InspectorTab {
 public:
  std::string_view Id() const override { return "replace"; }
  std::string_view TitleKey() const override { return "replace.tab"; }
  bool Applies(const RuntimeMadeObject& object) const override { return !TypeOf(object).empty(); }
  std::string Said(const RuntimeMadeObject& object) const override;
  void Build(Node& page, RuntimeMadeObject& object) override;

  static std::string_view TypeOf(const RuntimeMadeObject& object);  // "3D", "IMG", ...; empty: it has no file
  static std::string FileWords(const RuntimeMadeObject& object);
  // For everybody, as one step of undo. False, and nothing has changed, where the file can't be had or shown.
  static Task<bool> Replace(Ref<RuntimeMadeObject> object, std::string link);

 private:
  static Task<> Choose(Ref<RuntimeMadeObject> object, std::string link);
  static inline PerRoom<bool> busy_;
};

}  // namespace Quelt::Creator
