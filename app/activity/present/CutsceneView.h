#pragma once
#include <set>

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/present/FilmReel.h"
#include "app/activity/present/FilmSight.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/interface/panels/WindowsAside.h"
#include "engine/device/RenderTarget.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

// The screen of one device while it watches a film: the picture of the film's own camera, fades, cards and words over
// it, and a way to skip it. It only shows: what happens in the space, and the music, belong to the run. The player's
// own camera rests meanwhile. Who wears a headset has the film on a large screen.
class CutsceneView final : public Object {
 public:
  enum class End { Over, Early, Skipped, Replaced };  // skipped: by who plays here, for themselves

  CutsceneView(QueltCutscene& film, int64_t t0, bool everyone);
  void Begin();
  void Update();  // in each frame, once all else has moved
  void Finish(End how);

  const std::string& id() const { return id_; }
  int64_t t0() const { return t0_; }
  bool everyone() const { return everyone_; }
  const CutsceneBlock& block() const { return reel_.film(); }
  QueltCutscene* film() const { return film_.Get(); }
  Camera* camera() const { return camera_.Get(); }
  bool HasScreen() const { return screen_.Get(); }
  bool MaySkip() const;  // who watches here, for themselves
  float Time() const;    // seconds; below 0 it hasn't begun

 private:
  void MakeCamera();
  void MakeScreen();
  void PlaceScreen();
  void Film(float time);
  void Veil(float time);
  void Speak(float time);
  void FaceCamera(QueltCharacter* speaker);
  void ShowCard(float time);
  void OfferSkip();
  bool IsRestless();
  bool SkipHeld() const;

  const std::string id_;
  const int64_t t0_;
  const bool everyone_;
  const Ref<QueltCutscene> film_;
  FilmReel reel_;
  FilmSight sight_;
  std::optional<Quiet> quiet_;
  std::optional<WindowsAside> windows_;
  Ref<Camera> camera_, main_;
  bool mainWas_ = false, cursorWasFree_ = false, finished_ = false, withOthers_ = false;
  Own<RenderTarget> target_;  // of the screen in a headset
  Ref<Node> screen_;
  Ref<Image> screenVeil_;
  int shot_ = -1;
  size_t said_ = 0;  // so many lines have begun
  Ref<QueltCharacter> speaker_;
  std::string card_;
  float held_ = 0;  // seconds
  std::optional<bool> skipsForAll_;
  std::string skipWords_;
  bool offersSkip_ = false;   // on a phone
  double skipSaidUntil_ = 0;  // real time
};

}  // namespace Quelt::Creator
