#pragma once
#include "app/activity/cards/InfoBlock.h"
#include "app/activity/clues/ClueDef.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/elements/PlacedFeature.h"
#include "app/space/elements/QueltRecords.h"
#include "base/AnyOf.h"

class QueltHandTouch;
class RoomPlayer;

namespace Quelt::Creator {

class InfoBadge;

// A thing that explains itself: whoever comes near it can open its card.
class QueltInfo final : public PlacedFeature<QueltInfo, InfoBlock> {
 public:
  static constexpr const char *Kind = "info", *OpenNotice = "info.open";
  static constexpr double PreviewSeconds = 3, RestSeconds = 0.35;

  // ---- what other features know
  static inline PerRun<AnyOf<const QueltInfo&>> answersOtherwise;  // the thing's own prompt is theirs
  static inline PerRun<AnyOf<const std::string&>> hasClue;         // the player here has the clue of this id
  static inline PerRun<AnyOf<const std::string&>> clueIsAsked;     // an open task of theirs asks for it
  static inline PerRun<AnyOf<const QueltInfo&>> isWanted;          // one asks them to read this card

  static inline PerRun<Event<>> Changed;                // one came, went, or says something else
  static inline PerRun<Event<QueltInfo&>> Looked;       // the player here has opened it
  static inline PerRun<Event<QueltInfo&>> FilmWatched;  // and this one the film of the thing, see CardFilm

  static std::vector<QueltInfo*> Present() { return QueltRecords::All<QueltInfo>(Kind); }
  std::string Title() const;      // in today's language
  std::string PlainName() const;  // for sentences
  SceneClue Clue() const;         // that it gives
  bool HasClue() const;
  bool DoneWith() const;  // closed for good: the player has its clue
  bool WaitsForSearch() const;
  bool MayOpen() const;  // offered now, however near one is

  void Open();
  // As a press on its badge does: a film or picture that the thing shows opens instead.
  void Use();
  void OpenFor(const std::vector<RoomPlayer*>& people);  // outside a room: here, whoever was meant

  // ---- the badge, for its maker
  void PreviewHint(float size);   // for three seconds, also while the space is edited
  void WantHintSize(float size);  // the same; written once no other is wanted for a moment

  static void Boot();
  void OnBlock() override;
  void OnStart() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  void Available(bool& may);
  bool OwnPress() const;  // a click on the thing opens what it shows
  void SaveWantedSize();
  void KeepBadge();
  Ref<QueltInteractable> use_;
  Ref<QueltHandTouch> touch_;
  Ref<Node> spot_;
  Ref<InfoBadge> badge_;
  double previewUntil_ = -1, wantedAt_ = 0;
  float previewSize_ = 1;
  std::optional<float> wantedSize_;
};

}  // namespace Quelt::Creator
