/*
 * Builds the inspector page on which a creator lists, adds, renames, plays and deletes a thing's
 * animations and their steps. Show draws either the list or the one animation whose name is in
 * open_. An edit copies all animations out of the AnimationSystem, alters the copy and hands it to
 * Edit as a whole block; Keyframes::OnBlock passes a block's animations on to the system, from
 * which the page is drawn again. Change does this for the open animation. The role and the object
 * entry that Register adds both go through Begin, which gives a thing its first block.
 */
#include "app/activity/animations/AnimationsTab.h"

#include "app/activity/animations/AnimationFiles.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/BelowField.h"
#include "app/interface/panels/EndRow.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/panels/RowTools.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/questions/DeleteQuestion.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/interface/widgets/lists/QueltReorder.h"
#include "app/making/inspector/ObjectRows.h"
#include "app/making/panels/NewNumber.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Text.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltReorder;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

// Limits what can be typed into the name field; names from files or from NewName aren't cut to it
// here.
constexpr size_t NameLength = 40;

// Markers of a place can't be animated: learners don't see them.
bool CanMove(const RuntimeMadeObject& object) {
  // Apart from env objects, only a "mytext" that carries features is refused. One without features
  // can be animated.
  return !object.env && (object.features.empty() || object.mytype != "mytext");
}

// Steps are numbered, in the language of whoever added them. Here they have that of the reader.
std::string ShownName(const std::string& step) {
  constexpr std::string_view Key = "animations.step";
  // "Step 3" gives "3". Without a space, npos + 1 wraps to 0 and the whole name is taken.
  const std::string number = step.substr(step.find_last_of(' ') + 1);
  // The name counts as numbered only if some language would write exactly this text for this
  // number. A name that merely ends in a digit matches none and is shown unchanged.
  const bool isNumbered = std::ranges::any_of(UI::QueltLoc::Available, [&](const auto& language) {
    return QueltLoc::GetIn(language.code, Key, {number}) == step;
  });
  return isNumbered ? QueltLoc::Get(Key, {number}) : step;
}

// The file name is taken by value, because the coroutine waits for an answer and outlives the
// press that started it.
Task<> ForgetFile(std::string file) {
  const std::string title = QueltLoc::Get("files.deleteTitle"),
                    message = QueltLoc::Get("animations.files.forget.message", {file});
  if (!co_await UI::MeansToDelete(title, message)) co_return;
  AnimationFiles::Delete(file);
  // The page lists the files itself, so it has to be drawn again to lose the row.
  QueltInspectorTabs::Rebuild(Keyframes::Kind);
}

// Those that were saved apart must be here first: an empty list would take their place for good.
bool Begin(RuntimeMadeObject& object) {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  // A thing that already has Keyframes passes, since nothing is written over it below.
  if (maker && maker->AnimationsAreMissing() && !object.node().Get<Keyframes>()) {
    QueltToasts::ShowKey("animations.missing", ToastKind::Warning, 6);
    return false;
  }
  const auto* system = object.node().Get<AnimationSystem>();
  // The first block starts with what the system already holds. Keyframes::OnBlock replaces the
  // system's list with the block's, so an empty block would wipe those animations.
  const KeyframesBlock block{system ? system->animations : std::vector<CustomAnimation>()};
  // With Keyframes already there, nothing is written and only the tab opens, so Begin can be
  // called again on the same thing.
  if (!object.node().Get<Keyframes>())
    QueltRecords::Write(object, Keyframes::Kind, Record::ToTree(block, Record::Blocks));
  QueltInspectorTabs::OpenSoon(Keyframes::Kind);
  return true;
}

QueltButton& Wide(Node& row, const char* key, ButtonVariant look, const char* icon, const Action<>& press,
                  const char* tip = "") {
  QueltButton& button = CreatorUI::Button(row, key, look, icon, press, ControlSize::Small, tip);
  Factory::FillWidth(button);
  return button;
}

}  // namespace

void AnimationsTab::Register() {
  QueltInspectorTabs::Register<AnimationsTab>();
  QueltObjectRoles::Register(
      {.id = Keyframes::Kind,
       .icon = "animation",
       .titleKey = "roles.animations",
       .lineKey = "roles.animations.line",
       .tabId = Keyframes::Kind,
       .order = 70,
       .category = "look",
       .can = &CanMove,
       .make = [](RuntimeMadeObject& object, const ObjectRole::Done& done) { done(Begin(object)); }});
  // Unlike the role above, this entry has nobody to tell whether Begin succeeded, so the answer is
  // dropped.
  ObjectRows::Add({"Animate", "animation", "object.animate", &CanMove,
                   Action<RuntimeMadeObject&>([](RuntimeMadeObject& object) { Begin(object); })});
}

std::string AnimationsTab::Said(const RuntimeMadeObject& object) const {
  const auto* system = object.node().Get<AnimationSystem>();
  // The text differs for each state of playing: an animation "wave" adds "wave>" while it moves,
  // "wave=" while it is paused, and nothing once it is stopped.
  const std::string plays =
      !system || !system->Playing() ? "" : system->Playing()->name + (system->IsPaused() ? "=" : ">");
  return FeatureTab::Said(object) + plays;
}

void AnimationsTab::OpenOne(std::string name) {
  // An empty name leads back to the list. So does a name that the system doesn't know, because
  // Open() then finds nothing.
  open_ = std::move(name);
  QueltInspectorTabs::Rebuild(Id());
}

void AnimationsTab::Show(Node& page, Keyframes& keyframes) {
  // The page can be shown for another thing than last time. A name left open from the former one
  // could match an animation of the new one by chance, so it is cleared.
  if (!(std::exchange(of_, Ref<Keyframes>(keyframes)) == &keyframes)) open_.clear();
  const CustomAnimation* open = Open();
  const bool showedOne = std::exchange(showsOne_, open != nullptr);
  auto* list = page.Above<ScrollView>();
  if (list && showedOne != showsOne_) list->SetPosition({0, 1});  // another page begins at its top
  // Open() points into the system, whose list is replaced as a whole by Use. The copy doesn't
  // depend on that list while the page is built.
  if (open)
    ShowAnimation(page, CustomAnimation(*open));
  else
    ShowList(page);
}

// ---- all of them

void AnimationsTab::ShowList(Node& page) {
  // Also drops a name that wasn't found, or an animation that gets this name later would open by
  // itself.
  open_.clear();
  AnimationSystem* system = System();
  if (!system) return;
  if (system->animations.empty()) CreatorUI::Hint(page, "animations.none");
  for (const CustomAnimation& animation : system->animations) {
    // Copied for the presses below, which come later, when the system's list may have been
    // replaced.
    const std::string name = animation.animationName;
    Box& row = CreatorUI::Row(page, "Animation", 6, 38);
    Box& open = ListRow(row, "Open", 38, {this, [this, name] { OpenOne(name); }});
    Label& words = CreatorUI::Words(open, name, TextRole::BodySmall);
    words.SetWrap(false).SetOverflow(Overflow::Ellipsis);
    Factory::Size(words, 0, -1, 1);
    // False for a paused animation too, which therefore gets the play button here. The press asks
    // again, as playing may have begun or ended since the row was drawn.
    const bool plays = system->IsPlaying(name);
    CreatorUI::Button(row, plays ? "animations.stop" : "animations.play", ButtonVariant::Secondary,
                      plays ? "stop" : "play_arrow",
                      {system, [system, name] { system->IsPlaying(name) ? system->Stop() : system->Play(name); }},
                      ControlSize::Small, plays ? "" : "animations.play.tip");
  }
  Wide(page, "animations.add", ButtonVariant::Ghost, "add", {this, &AnimationsTab::AddAnimation}, "animations.add.tip");
  AddFiles(page);
  Factory::Divider(page);
  // Stopping comes first, because System() is reached through the feature and gives null once that
  // is gone.
  QueltButton& all = EndRow(page, "animations.remove", "delete", {this, [this] {
                                                                    if (System()) System()->Stop();
                                                                    if (feature()) feature()->Remove();
                                                                  }});
  UI::QueltButtonGround::Set(all, UI::QueltButtonGround::Kind::Grave);
}

// Animations kept on this device, for use on other things and in other spaces.
void AnimationsTab::AddFiles(Node& page) {
  const std::vector<std::string> files = AnimationFiles::List();
  if (files.empty()) return;
  Factory::Divider(page);
  CreatorUI::Overline(page, "animations.files");
  for (const std::string& file : files) {
    Box& row = CreatorUI::Row(page, "File", 6, 38);
    QueltButton& take = Wide(row, "", ButtonVariant::Secondary, "download",
                             {this,
                              [this, file] {
                                // Read at the press and not when the row is drawn, so the file's
                                // present content counts. If it can't be read, the thing keeps
                                // what it has.
                                std::optional<CustomAnimation> read = AnimationFiles::Read(file);
                                if (!read) return QueltToasts::ShowKey("animations.files.unreadable", ToastKind::Error);
                                KeyframesBlock block{System()->animations};
                                // Names are how animations are found, opened and played, so a
                                // second one with the same name is refused and doesn't replace the
                                // first.
                                if (System()->GetAnimationByName(read->animationName))
                                  return QueltToasts::ShowKey("animations.nameTaken", ToastKind::Warning);
                                const std::string name = read->animationName;
                                // The file holds the poses of the thing it was made on. From
                                // shifts them so that the first step begins where this thing is
                                // now.
                                block.animations.push_back(read->From(System()->Now()));
                                Edit([&](KeyframesBlock& now) { now = block; });
                                // The name is opened only after Edit, since Open() looks for it
                                // among the system's animations.
                                OpenOne(name);
                              }},
                             "animations.files.take.tip");
    // The button was made without a key because a file name has no translation. Tags are off, so
    // signs in the name are shown as they are and not read as markup.
    take.label->SetText(file);
    take.label->SetTags(false).SetOverflow(Overflow::Ellipsis);
    CreatorUI::IconButton(row, "Forget", "delete", "animations.files.forget.tip",
                          Action<>([file] { ForgetFile(file).Forget(); }), ControlSize::Small);
  }
}

void AnimationsTab::AddAnimation() {
  if (!System()) return;
  // Copied whole, because the edit below replaces the entire block and anything left out would be
  // lost.
  KeyframesBlock block{System()->animations};
  CustomAnimation made;
  // NewName gets the existing animations along with the member that holds their names, as the new
  // name has to differ from those for lookups to work.
  made.animationName = NewName("animations.defaultName", block.animations, &CustomAnimation::animationName);
  block.animations.push_back(made);
  Edit([&](KeyframesBlock& now) { now = block; });
  // The new animation has no steps yet, so its page opens with a play button that can't be pressed
  // until one is added.
  OpenOne(made.animationName);
}

// ---- one of them

template <class F>
void AnimationsTab::Change(F change) {
  // Applies a change to a copy of the open animation and then writes all animations back. If the
  // open one no longer exists, the change isn't called at all, so nothing that must happen in any
  // case belongs inside it.
  if (!System()) return;
  KeyframesBlock block{System()->animations};
  const auto open = std::ranges::find(block.animations, open_, &CustomAnimation::animationName);
  if (open == block.animations.end()) return;
  change(*open);
  // The change may have renamed the animation. Taking the name over keeps the same one open; with
  // the old name the rebuilt page would fall back to the list.
  open_ = open->animationName;
  Edit([&](KeyframesBlock& now) { now = block; });
  QueltInspectorTabs::Rebuild(Id());
}

void AnimationsTab::ShowAnimation(Node& page, const CustomAnimation& animation) {
  WayBack::Add(CreatorUI::Row(page, "Head", 8, 36), "animations.back", {this, [this] { OpenOne(""); }},
               ControlSize::Small);
  TextField& name =
      CreatorUI::Field(CreatorUI::LabelledRow(page, "animations.name", LabelWidth), "", animation.animationName,
                       {this, [this](const std::string& typed) {
                          // Trimmed before it is compared, so adding only spaces around the name
                          // changes nothing.
                          const std::string wanted = Text::Trim(typed);
                          AnimationSystem* system = System();
                          if (!system || wanted == open_) return;
                          // The animation's own name was ruled out just above, so a match here is
                          // another animation.
                          const bool taken = system->GetAnimationByName(wanted);
                          if (taken) QueltToasts::ShowKey("animations.nameTaken", ToastKind::Warning);
                          // Then the field says the name that it still has.
                          if (taken || wanted.empty()) return QueltInspectorTabs::Rebuild(Id());
                          // Else the thing would stand still halfway.
                          if (system->Playing() && system->Playing()->name == open_) system->Stop();
                          Change([&](CustomAnimation& changed) { changed.animationName = wanted; });
                        }});
  name.limit = NameLength;
  AddPlaying(page, animation);
  CreatorUI::SwitchRow(page, "animations.loop", "animations.loop.hint", animation.isLoop,
                       {this, [this](bool on) { Change([&](CustomAnimation& changed) { changed.isLoop = on; }); }});
  CreatorUI::Overline(page, "animations.steps");
  if (animation.steps.empty()) CreatorUI::Hint(page, "animations.steps.none");
  for (size_t i = 0; i < animation.steps.size(); ++i) AddStep(page, animation, i);
  Wide(page, "animations.steps.add", ButtonVariant::Ghost, "add", {this, &AnimationsTab::TakeStep},
       "animations.steps.add.tip");
  CreatorUI::Hint(page, "animations.steps.hint");
  Factory::Divider(page);
  EndRow(page, "animations.files.keep", "save",
         {this,
          [this] {
            if (!Open()) return;
            // Keeps the animation as the system holds it at the press, not the copy from which the
            // page was drawn.
            const bool kept = AnimationFiles::Keep(*Open());
            QueltToasts::ShowKey(kept ? "animations.files.kept" : "animations.files.notKept",
                                 kept ? ToastKind::Success : ToastKind::Error);
          }},
         "animations.files.keep.tip");
  // Doesn't go through Change, which reads the name of the open animation after the change and so
  // needs it to be still there.
  EndRow(page, "animations.delete", "delete", {this, [this] {
                                                 if (!System()) return;
                                                 KeyframesBlock block{System()->animations};
                                                 // Playing() is also set while paused, so a paused
                                                 // animation is stopped before it is deleted too.
                                                 if (System()->Playing() && System()->Playing()->name == open_)
                                                   System()->Stop();
                                                 std::erase_if(block.animations,
                                                               [&](auto& one) { return one.animationName == open_; });
                                                 Edit([&](KeyframesBlock& now) { now = block; });
                                                 OpenOne("");
                                               }});
}

void AnimationsTab::AddPlaying(Node& page, const CustomAnimation& animation) {
  // Show comes here only with an animation that Open() found through System(), so there is a
  // system.
  AnimationSystem* system = System();
  const std::string name = animation.animationName;
  // True while paused as well: then the row offers resume and stop, and not play.
  const bool current = system->Playing() && system->Playing()->name == name;
  // What a pointer rests on changes its word, but not its place. Under fingers, two buttons need the whole width.
  Box& row = DeviceManager::IsMobile() ? CreatorUI::Row(page, "Playing", 0) : AmongFields(page, LabelWidth);
  row.node().Get<RowLayout>()->SetSpacing(8);
  const auto add = [&](const char* key, const char* icon, const Action<>& press, const char* tip = "") -> QueltButton& {
    return CreatorUI::Button(row, key, ButtonVariant::Secondary, icon, press, ControlSize::Small, tip);
  };
  if (!current) {
    add("animations.play", "play_arrow", {system, [this, system] { system->Play(open_); }},  // it may be renamed
        "animations.play.tip")
        .SetInteractable(!animation.steps.empty());
    return;
  }
  // Which button appears is settled when the page is drawn. Said gives another text for paused
  // than for playing, so the two states can be told apart from outside.
  if (system->IsPaused())
    add("animations.resume", "play_arrow", {system, &AnimationSystem::Resume});
  else
    add("animations.pause", "pause", {system, &AnimationSystem::Pause});
  add("animations.stop", "stop", {system, &AnimationSystem::Stop});
}

// The thing goes on from where the last step left it to where it stands now.
void AnimationsTab::TakeStep() {
  AnimationSystem* system = System();
  if (!system) return;
  // Stopped before Now() is asked: stopping leaves the thing where it is, and the step then takes
  // the pose of a thing at rest and not one in passing.
  system->Stop();
  Change([&](CustomAnimation& changed) {
    AnimationStep step;
    // Stored in the creator's language under the same key by which ShownName later recognises and
    // translates it.
    step.stepName = NewName("animations.step", changed.steps, &AnimationStep::stepName);
    step.endTransform = system->Now();
    // The first step has nothing before it, so it begins and ends in the same pose. A thing put at
    // 0, then 2, then 5 gets the steps 0 to 0, 0 to 2 and 2 to 5.
    step.startTransform = changed.steps.empty() ? step.endTransform : changed.steps.back().endTransform;
    changed.steps.push_back(step);
  });
}

void AnimationsTab::AddStep(Node& page, const CustomAnimation& animation, size_t index) {
  // The row's id counts from 1, while index, which the presses use, counts from 0.
  Box& row = ListRow(page, "Step" + std::to_string(index + 1), 38);
  Factory::Row(row, 4, {10, 4, 3, 3});
  Label& name = CreatorUI::Words(row, ShownName(animation.steps[index].stepName), TextRole::BodySmall);
  name.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(name, -1, 22, 1).SetMinWidth(0);
  const auto button = [&](const char* id, const char* icon, const char* tip, Action<> press) -> QueltButton& {
    return CreatorUI::IconButton(row, id, icon, tip, press, ControlSize::Small);
  };
  // Nothing moves, so it is said.
  const auto pose = [&](const char* id, const char* icon, const char* tip,
                        AnimationTransform AnimationStep::* which) -> QueltButton& {
    // The member pointer says which pose to set, so one helper serves both the beginning and the
    // end of a step.
    return button(id, icon, tip, {this, [this, index, tip, which] {
                                    Change([&](CustomAnimation& changed) {
                                      // The index is from when the row was drawn. If the list has
                                      // become shorter since, no step is touched.
                                      if (index < changed.steps.size()) changed.steps[index].*which = System()->Now();
                                    });
                                    QueltToasts::ShowQuiet(UI::QueltLoc::Get(tip), "check_circle");
                                  }});
  };
  QueltButton& begin = pose("Begin", "first_page", "animations.step.begin.tip", &AnimationStep::startTransform);
  QueltButton& end = pose("End", "last_page", "animations.step.end.tip", &AnimationStep::endTransform);
  AnimationSystem* system = System();
  // Passes a step along, where the play button of the whole animation leaves it out. The name is
  // read from open_ at the press.
  button("Play", "play_arrow", "animations.step.play.tip",
         {system, [this, system, index] { system->Play(open_, static_cast<int>(index)); }});
  button("Delete", "delete", "animations.step.delete.tip",
         {this, [this, index] {
            // The neighbours keep their own poses. Of the steps 0 to 2, 2 to 5 and 5 to 6,
            // deleting the middle one leaves a jump from 2 to 5.
            Change([&](CustomAnimation& changed) {
              if (index < changed.steps.size())
                changed.steps.erase(changed.steps.begin() + static_cast<ptrdiff_t>(index));
            });
          }});
  // Nobody guesses the signs of these two: they stand in a menu, with their words.
  if (!DeviceManager::IsMobile()) RowTools::InMenu(row, {&begin, &end});
  // What one seldom needs of a step comes under the pointer.
  RowTools::Behind(name.node(), row.node());
  QueltReorder::On(&row, "steps",
                   {this,
                    [this](int from, int to) {
                      // The order in the list is the order of playing, as CustomAnimation::At
                      // finds a step by its index. Moving one doesn't fit its poses to its new
                      // neighbours.
                      Change([&](CustomAnimation& changed) { QueltReorder::Move(changed.steps, from, to); });
                    }},
                   true);
}

}  // namespace Quelt::Creator
