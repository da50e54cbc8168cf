#pragma once
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/data/Json.h"

namespace Quelt::Creator {

// A window shows a part of the scene, and a colleague deletes that. Then the window closes; one reads who it was, and
// can bring it back. Windows that say "Saved" have one by their `SavedLine`, others add it:
//
//   DeletionWatch::On(window, {.kind = QueltCutscene::Kind, .element = film.Id()});
class DeletionWatch final : public Component {
 public:
  struct Part {
    std::string kind;     // of the block that holds it
    std::string element;  // its id; empty: a block that belongs to the whole scene
    std::string entry;    // an id in the block; empty: all of it
    bool operator==(const Part&) const = default;
  };
  // `window`: anything in it. `close`: what closes it; none: what its cross does.
  static void On(const Node& window, Part shown, Action<> close = {});

  // The same words for what has no part in the scene. `who`: their name; empty: nobody knows.
  static void Say(const std::string& who, const std::string& what, Action<> bringBack);
  // `changed`: from which it was deleted. It knows who did that.
  static void Say(const RuntimeMadeObject& changed, const std::string& what, Action<> bringBack);
  static void SayGoing(const RuntimeMadeObject& thing);  // that somebody has selected here

  void OnCreate() override;

 private:
  void Hear(std::string_view kind, RuntimeMadeObject& element);
  void HearGoing(const RuntimeMadeObject& thing);
  bool Find();
  bool IsOpen() const;
  void Close();

  Part shown_;
  Action<> close_;
  bool wasThere_ = false, said_ = false;
  std::string element_;  // that has it, by its id
  Json block_;           // as it was with it
};

}  // namespace Quelt::Creator
