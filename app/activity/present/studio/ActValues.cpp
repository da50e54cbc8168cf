/*
 * Offers the values that an act on a timeline can take, and puts a chosen value into words. Of
 * picks the list by the act's kind: places, targets, poses, or what the act's character has to
 * offer. Say goes the other way, from the stored id to its name, without building those lists.
 */
#include "app/activity/present/studio/ActValues.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/guides/GuideTargets.h"
#include "app/activity/motions/QueltAnimations.h"
#include "app/activity/paths/QueltPath.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/interface/kit/QueltLoc.h"

namespace Quelt::Creator {

using Options = CreatorPick::Options;
using UI::QueltLoc;

namespace {

constexpr const char *Stands = "stand", *StandsKey = "flow.characters.pose.stand";

// Places without an id are left out, since the id is what gets stored. Sorted by the words shown;
// places with equal names keep their order.
template <class Place>
Options NamesOf(const std::vector<Place*>& places) {
  Options options;
  for (const Place* place : places) {
    if (!place->Id().empty())
      options.push_back({.id = place->Id(), .words = UI::QueltDefaultNames::Show(place->Name())});
  }
  std::ranges::stable_sort(options, [](const auto& a, const auto& b) { return Text::Order(a.words, b.words) < 0; });
  return options;
}

// A phrase goes by the text of its first variant, or by its id if it has no variants or that text
// is empty.
std::string FirstWords(const CharacterPhrase& phrase) {
  const std::string words = phrase.variants.empty() ? "" : phrase.variants.front().text.Get();
  return words.empty() ? phrase.id : words;
}

}  // namespace

// The character is looked up only for the kinds that depend on it. A kind that isn't known here
// gives an empty list.
Options ActValues::Of(const ActClip& act) {
  if (act.kind == ActClip::GoTo) return NamesOf(QueltPoints::All());
  if (act.kind == ActClip::Follow) return NamesOf(QueltPaths::All());
  if (act.kind == ActClip::Face) return GuideTargets::Everything();
  if (act.kind == ActClip::Pose) return Poses();
  const QueltCharacter* character = QueltCharacter::Get(act.character);
  if (act.kind == ActClip::Gesture) return Gestures(character);
  return act.kind == ActClip::Say ? Phrases(character) : Options();
}

// Empty without a character or its definition, like Phrases.
Options ActValues::Gestures(const QueltCharacter* character) {
  Options options;
  if (!character || !character->Def()) return options;
  for (const std::string& motion : character->Def()->animations.gestures)
    options.push_back({.id = motion, .words = QueltAnimations::NameOf(motion)});
  return options;
}

Options ActValues::Poses() {
  // Standing comes first and is there even if no motion qualifies.
  Options options{{.id = Stands, .words = QueltLoc::Get(StandsKey)}};
  for (const QueltAnimations::Entry& motion : QueltAnimations::All()) {
    // Takes only motions that loop and belong to standing or sitting. The prefix keeps their ids
    // apart from the plain "stand".
    if (motion->loop && (motion->category == "standing" || motion->category == "sitting"))
      options.push_back({.id = "anim:" + motion->id, .words = motion->Name()});
  }
  return options;
}

Options ActValues::Phrases(const QueltCharacter* character) {
  Options options;
  if (!character || !character->Def()) return options;
  for (const CharacterPhrase& phrase : character->Def()->phrases) {
    if (!phrase.id.empty()) options.push_back({.id = phrase.id, .words = FirstWords(phrase)});
  }
  return options;
}

// Looks up the one alone: a timeline says hundreds of them.
std::string ActValues::Say(const ActClip& act) {
  const std::string& value = act.value;
  if (value.empty()) return "";
  if (act.kind == ActClip::GoTo) {
    const QueltPoint* point = QueltPoints::Get(value);
    // A point that is gone shows its stored id, so the act doesn't look empty; paths and phrases
    // do the same.
    return point ? UI::QueltDefaultNames::Show(point->Name()) : value;
  }
  if (act.kind == ActClip::Follow) {
    const QueltPath* path = QueltPaths::Get(value);
    return path ? path->Name() : value;
  }
  if (act.kind == ActClip::Face) return GuideTargets::Say(value);
  if (act.kind == ActClip::Pose && value == Stands) return QueltLoc::Get(StandsKey);
  if (act.kind != ActClip::Say) return QueltAnimations::NameOf(value);
  const QueltCharacter* character = QueltCharacter::Get(act.character);
  const CharacterPhrase* phrase = character && character->Def() ? character->Def()->Phrase(value) : nullptr;
  return phrase ? FirstWords(*phrase) : value;
}

}  // namespace Quelt::Creator
