#pragma once
#include "app/interface/panels/FaceDisc.h"
#include "content/people/FaceExpression.h"

namespace Quelt::Creator {

struct CharacterDef;

// Portraits of the people who come with the program. Each is taken when somebody first looks at it, one after the
// other.
struct PersonPictures {
  static constexpr int Size = 256;
  struct Place {  // of the camera
    float aside, above, away;
  };
  static Place Before(Node& body);  // so that the whole head is on the picture, with its hair, and both shoulders
  // Looks are named as for avatars. None if they can't be had.
  static Task<Own<Sprite>> Of(std::string look);
  using Mood = FaceExpression::Mood;
  static Task<Own<Sprite>> FaceOf(std::string look, Mood mood = Mood::Neutral);  // near, for small round pictures
  static void Prepare();  // of all whom the studio offers, while one still writes a name
  static FaceDisc::Picture For(const CharacterDef& who);  // the one that its maker has taken, or a new one
  // The same from near, where their body is one of ours.
  static FaceDisc::Picture FaceFor(const CharacterDef& who, Mood mood = Mood::Neutral);
  static FaceDisc::Picture Face(const std::string& name, FaceDisc::Looks looks);  // of a character of the scene
};

}  // namespace Quelt::Creator
