#pragma once
#include "app/activity/present/CutsceneBlock.h"
#include "app/making/panels/CreatorPick.h"

namespace Quelt::Creator {

class QueltCharacter;

// What characters can do in a film: where to, along which path, which gesture ... Values are kept as ids.
class ActValues {
 public:
  static CreatorPick::Options Of(const ActClip& act);  // all that this character can be told, for this kind of act
  static std::string Say(const ActClip& act);          // what the chosen one is called; empty: none is chosen

 private:
  static CreatorPick::Options Gestures(const QueltCharacter* character);
  static CreatorPick::Options Poses();
  static CreatorPick::Options Phrases(const QueltCharacter* character);
};

}  // namespace Quelt::Creator
