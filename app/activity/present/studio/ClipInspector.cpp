/*
 * Fills the details of the cutscene editor with rows for the selected clip, or for the whole film
 * when no clip is found. Follow compares Shape with the one kept by the last Fill: if they differ
 * the page is built again, otherwise only the line with the clip's time is renewed. Fill passes
 * the clip to the Add for its type, which puts rows together from shared helpers such as Pick,
 * Choice and Number. Their handlers outlive the clip reference they were built from, so they hold
 * copies and ids, and write through Change, which looks the clip up again in the editor's draft.
 */
#include "app/activity/present/studio/ClipInspector.h"

#include <memory>

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/characters/studio/CharactersSection.h"
#include "app/activity/guides/GuideTargets.h"
#include "app/activity/paths/QueltPath.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/present/studio/ActValues.h"
#include "app/activity/present/studio/ClipWords.h"
#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/activity/present/studio/PresentWindows.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/BelowField.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/HintApart.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/FormRows.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"
#include "engine/render/Camera.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltNumbers;

namespace {

constexpr size_t LongestName = 60;
constexpr size_t MostInDropdown = 10;  // more choices come with a search
constexpr float Labels = 128;
// Pose compares saved views with views worked out from these numbers. Change them, and shots taken
// from a point no longer match it, so the list stops showing that point as chosen.
constexpr float EyesAbovePoint = 1.7f, LooksDown = 8;
// The order of the words is the order of the buttons, and Choice turns a button's position back
// into the word at that place.
constexpr std::array<std::string_view, 3> ShotKinds{ShotClip::Still, ShotClip::Ab, ShotClip::Path},
    Lenses{ShotClip::Normal, ShotClip::Wide, ShotClip::Close},
    Transitions{ShotClip::Cut, ShotClip::Blend, ShotClip::Fade};
// Paces and Loops are words for the buttons only. The clips keep a flag, and the Add methods
// translate both ways.
constexpr std::array<std::string_view, 2> Motions{ShotClip::Smooth, ShotClip::Constant}, Paces{"walk", "run"},
    Loops{"loop", "once"}, Directions{FadeClip::In, FadeClip::Out};
const std::vector<std::string> Colours{"#000000", "#FFFFFF", "#1E3A5F", "#7A1F2B", "#F4E3C1"};

std::string Typed(float number) { return QueltNumbers::Say(number, "0.##"); }
float Percent(float share) { return Numbers::Round(share * 100); }

// Clips refer to places by id, so a place without one could be neither stored nor found again. The
// list is a copy; the caller's own stays complete.
template <class Place>
std::vector<Place*> WithId(std::vector<Place*> places) {
  std::erase_if(places, [](const Place* place) { return place->Id().empty(); });
  return places;
}

template <class Piece>
CreatorPick::Options OptionsOf(const std::vector<Piece>& pieces) {
  CreatorPick::Options options;
  for (const Piece& piece : pieces) {
    // Some pieces work out their name in a method, others hold it in a field. The compiler picks
    // the branch for each type, so both kinds can share this function.
    if constexpr (requires { piece.Name(); }) {
      options.push_back({.id = piece.id, .words = piece.Name()});
    } else {
      options.push_back({.id = piece.id, .words = piece.name});
    }
  }
  return options;
}

}  // namespace

// ---- what it shows

std::string ClipInspector::Shape() const {
  const PresentBlock& pieces = QueltPresent::Editing();
  std::string shape = editor_->selected() + "|" + std::string(QueltLoc::Language());
  // Holds what decides which rows and options there are. A value that adds, removes or relabels
  // rows must be part of it, or the page goes stale; a plain value such as a volume must not, or
  // the page would be rebuilt under the hand that edits it.
  FilmLanes::With(editor_->film(), editor_->selected(), [&](const auto& clip) {
    using C = std::decay_t<decltype(clip)>;
    if constexpr (std::same_as<C, ShotClip>) shape += "|" + clip.kind + "|" + clip.from.point + "|" + clip.to.point;
    if constexpr (std::same_as<C, ActClip>) shape += "|" + clip.kind;
    // The pieces are written out in full, so a track that is renamed or added in another window
    // also brings the list here up to date. Lines and cards work the same way.
    if constexpr (std::same_as<C, MusicClip>)
      shape += "|" + clip.cue.action + "|" + clip.cue.track + Record::Write(pieces.tracks);
    if constexpr (std::same_as<C, NarrationClip>) shape += "|" + clip.line + Record::Write(pieces.lines);
    if constexpr (std::same_as<C, CardClip>) shape += "|" + clip.card + Record::Write(pieces.cards);
  });
  return shape;
}

void ClipInspector::Follow() {
  if (Shape() != shape_) return Build();
  ShowWhen();
}

void ClipInspector::Build() {
  Node& page = editor_->window().details();
  // clip_ still names the clip of the last filling, since Fill replaces it only afterwards. That
  // is why this comparison has to come before Refill.
  if (clip_ != editor_->selected()) CreatorUI::Clear(page);  // another clip
  CreatorUI::Refill(page, {this, &ClipInspector::Fill});
}

void ClipInspector::Fill() {
  // Both are taken before any row is made: the next Follow measures against what this page shows,
  // and the handlers of the rows write to clip_.
  shape_ = Shape();
  clip_ = editor_->selected();
  Studio& window = editor_->window();
  // The old label went with the old page. If no clip is found it stays null, and ShowWhen then
  // does nothing.
  when_ = nullptr;
  // With reports whether it found the clip. If it did not, because nothing is selected or the clip
  // is gone, the film's own settings are shown.
  const bool chosen = FilmLanes::With(editor_->film(), clip_, [&](const auto& clip) {
    const ClipWords::Title title = ClipWords::TitleOf(clip);
    window.Choose(title.icon, title.words, {editor_.Get(), &CutsceneEditor::RemoveClip});
    when_ = CreatorUI::Words(window.details(), "", TextRole::Caption, ColorRole::TextMuted).SetEvenDigits(true);
    // Needs clip_ and when_, both set just above; the label was made empty and gets its words
    // here.
    ShowWhen();
    Add(clip);
  });
  if (chosen) return;
  window.ChooseNothing();
  AddFilm();
}

void ClipInspector::ShowWhen() {
  // Looked up afresh, because the clip may have been moved, stretched or removed since the rows
  // were built.
  const Clip* clip = editor_->film().Find(clip_);
  if (!clip || !when_) return;
  const auto say = [](float seconds) { return QueltNumbers::Say(seconds, "0.0"); };
  when_->SetText(QueltLoc::Get("present.clip.when", {say(clip->at), say(clip->len)}));
}

// ---- rows

template <class C>
void ClipInspector::Change(const std::function<void(C&)>& change) {
  // Edits go through the draft and find the clip by id at that moment. If the clip is gone, the
  // film stays as it is.
  editor_->draft().Do([&](CutsceneBlock& film) {
    FilmLanes::With(film, clip_, [&](auto& clip) {
      // With can hand over a clip of any type, so the check is needed to compile. It also drops a
      // change meant for one type when clip_ now names a clip of another.
      if constexpr (std::same_as<std::decay_t<decltype(clip)>, C>) change(clip);
    });
  });
}

Node& ClipInspector::Titled(std::string_view key, std::string_view tipKey) {
  Box& column = CreatorUI::Column(editor_->window().details(), std::string(key), 5);
  ::Label& title = FieldName(column, key);
  if (!tipKey.empty()) UI::QueltTooltipTarget::Explain(&title, tipKey);
  return column;
}

template <class C>
void ClipInspector::Pick(std::string_view key, const CreatorPick::Options& options, const std::string& now,
                         Set<C> set) {
  constexpr bool AreSentences = std::same_as<C, NarrationClip>;  // the chosen one is shown whole, if two lines do
  constexpr float High = 62;
  // A sentence needs the full width, so its title stands above; other choices have their label
  // beside them.
  Box& row = AreSentences ? CreatorUI::Row(Titled(key), "Sentence", 0, High)
                          : CreatorUI::LabelledRow(editor_->window().details(), key, Labels);
  // This handler is stored with the control and owns what it uses. The one below refers to now,
  // which is fine only because it runs before Pick returns.
  const auto picked = [this, set = std::move(set)](const std::string& id) {
    Change<C>([&](C& clip) { set(clip, id); });
  };
  const auto show = [&now](Node& field, Label& words) {
    // Only narration lines are shown whole: the text wraps over two lines and the field grows to
    // match. For other clips, or a line that no longer exists, the field stays as it was made.
    const NarrationLine* line = AreSentences ? QueltPresent::Editing().Line(now) : nullptr;
    if (!line) return;
    words.SetWrap(true).SetMaxLines(2).SetText(line->text.Get());
    Factory::Size(field, -1, High);
  };
  // With nothing to choose from, the label stands alone. Callers that have a hint for this case
  // check for it before they call.
  if (options.empty()) return;
  const auto at = std::ranges::find(options, now, &CreatorPick::Option::id);
  // Ten choices still fit a plain list; from the eleventh on the field with a search is used.
  if (options.size() > MostInDropdown) {
    QueltButton& field = CreatorPick::Field(row, options, now, {this, picked});
    if (at == options.end()) field.label->SetText(QueltLoc::Get("present.pick.none"));
    show(field.node(), *field.label);
    return;
  }
  std::vector<std::string> words, ids;
  for (const CreatorPick::Option& option : options) {
    words.push_back(option.words);
    ids.push_back(option.id);
  }
  // The ids are copied into the handler because the options belong to the caller. They run
  // parallel to the words, so the chosen position finds the id.
  DropDown& list = CreatorUI::Dropdown(row, words, static_cast<int>(at - options.begin()),
                                       {this, [ids, picked](int chosen) { picked(ids[static_cast<size_t>(chosen)]); }});
  // The stored id may belong to something deleted since. The position above is then one past the
  // last entry, and ShowNone puts words for no choice in its place.
  if (at == options.end()) list.ShowNone(QueltLoc::Get("present.pick.none"));
  show(list.node(), *list.caption);
}

template <class C, class Words>
void ClipInspector::Choice(std::string_view key, const Words& words, const std::string& now, std::string_view prefix,
                           Set<C> set) {
  // Three words stand side by side in three columns. Two, four or five use two columns, and so do
  // six, which would otherwise be cramped in threes.
  const int columns = words.size() % 3 == 0 && words.size() < 6 ? 3 : 2;
  std::vector<std::string> keys;
  // Each word needs a text under its prefix: "present.act.pace." and "walk" give
  // "present.act.pace.walk".
  for (const std::string_view word : words) keys.push_back(std::string(prefix) + std::string(word));
  CreatorUI::ChoiceGrid(Titled(key), std::string(key.substr(key.rfind('.') + 1)), {keys.begin(), keys.end()},
                        CreatorLists::PlaceIn(words, now), columns,
                        {this, [this, words, set = std::move(set)](int chosen) {
                           Change<C>([&](C& clip) { set(clip, std::string(words[static_cast<size_t>(chosen)])); });
                         }});
}

TextField& ClipInspector::NumberField(std::string_view key, float now, Range range, std::string_view unitKey,
                                      std::function<float(float)> set, std::string_view tipKey) {
  Box& row = CreatorUI::LabelledRow(editor_->window().details(), key, Labels, tipKey);
  // The last accepted number. It is shared because the handler may be copied, and all copies must
  // fall back to the same number when the field holds none.
  const auto kept = std::make_shared<float>(now);
  const auto take = [range, kept, set = std::move(set)](std::optional<float> typed, std::string& shown) {
    // The number is clamped before it is set, and what set returns is kept and shown. A volume
    // typed as 140 is thus set as 100, while set itself may settle on yet another number, as the
    // film's length does.
    if (typed) *kept = set(std::clamp(*typed, range.least, range.most));
    shown = Typed(*kept);
  };
  TextField& field = FormRows::NumberField(row, Typed(now), {this, take}, 76);
  if (!unitKey.empty()) CreatorUI::Label(row, unitKey, TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(false);
  return field;
}

template <class C>
void ClipInspector::Number(std::string_view key, float now, Range range, std::string_view unitKey, SetNumber<C> set,
                           std::string_view tipKey) {
  NumberField(
      key, now, range, unitKey,
      [this, set = std::move(set)](float number) {
        Change<C>([&](C& clip) { set(clip, number); });
        // A clip takes the clamped number unchanged, so the field can show just that.
        return number;
      },
      tipKey);
}

template <class C>
void ClipInspector::Pose(std::string_view key, const CameraPose& now, SetPose<C> set) {
  Box& row = CreatorUI::Row(Titled(key), "Pose", 8, 38);
  // Both ways to a view, the creator's own and a point's, end here and store a whole pose.
  const auto take = [this, set = std::move(set)](const CameraPose& pose) {
    Change<C>([&](C& shot) { set(shot, pose); });
  };
  QueltButton& mine = CreatorUI::Button(row, "present.shot.useMyView", ButtonVariant::Secondary, "photo_camera_lg",
                                        {this,
                                         [take] {
                                           // Without a camera there is no view to take, so the
                                           // shot stays and no success is announced.
                                           if (!Camera::Main()) return;
                                           take(FilmLanes::View());
                                           UI::QueltToasts::ShowKey("present.shot.viewTaken", UI::ToastKind::Success);
                                         }},
                                        ControlSize::Small, "present.shot.useMyView.tip");
  mine.node().name = "UseMyView_" + std::string(key.substr(key.rfind('.') + 1));
  Factory::Size(mine, -1, 38);
  std::vector<QueltPoint*> points = WithId(QueltPoints::All());
  if (points.empty()) return;
  // Sorted by name for reading; the stable sort leaves points with equal names in the order in
  // which they came.
  std::ranges::stable_sort(
      points, [](const QueltPoint* a, const QueltPoint* b) { return Text::Order(a->Name(), b->Name()) < 0; });
  // Turns a point into a view at eye height that looks along the point's yaw and slightly down.
  // The pose also notes the point's name, which is how the list below recognises it later.
  const auto poseAt = [](const QueltPoint& point) {
    CameraPose pose =
        CameraPose::Of(point.Position() + Up * EyesAbovePoint, Quaternion::Euler(Vector3{LooksDown, point.Yaw(), 0}));
    pose.point = point.Name();
    return pose;
  };
  // The first entry stands for no point at all, so the words are one ahead of the ids: entry 1
  // belongs to ids[0].
  std::vector<std::string> words{QueltLoc::Get(now.point.empty() ? "present.shot.orPoint" : "present.shot.fromView")};
  std::vector<std::string> ids;
  int chosen = 0;  // a point that was moved since can be chosen again
  for (const QueltPoint* point : points) {
    ids.push_back(point->Id());
    words.push_back(UI::QueltDefaultNames::Show(point->Name()));
    const CameraPose there = poseAt(*point);
    // The name alone is not enough, as the point may have been moved or turned since the view was
    // taken. Small differences, under 0.01 in place and 1 degree in angle, still count as the
    // same.
    const bool stillThere =
        Distance(there.Position(), now.Position()) < 0.01f && Angle(there.Rotation(), now.Rotation()) < 1;
    // The id was added just before, so the size is the entry's position: after the first point it
    // is 1, which is where its word stands.
    if (there.point == now.point && stillThere) chosen = static_cast<int>(ids.size());
  }
  CreatorUI::Dropdown(row, words, chosen, {this, [take, ids, poseAt](int picked) {
                                             // Entry 0 changes nothing. Others are looked up again
                                             // by id, so a point moved since the list was built
                                             // gives its present view, and one that was removed
                                             // gives none.
                                             const QueltPoint* point =
                                                 picked > 0 ? QueltPoints::Get(ids[static_cast<size_t>(picked) - 1])
                                                            : nullptr;
                                             if (point) take(poseAt(*point));
                                           }});
}

void ClipInspector::FindView(const ShotClip& shot) {
  // Pairs the words for a view with the pose it fills. The member pointer lets start and end share
  // one handler, which stores whatever the editor hands back.
  const auto view = [this](std::string_view key, CameraPose ShotClip::* pose) {
    const auto take = [this, pose](const CameraPose& seen) {
      Change<ShotClip>([&](ShotClip& open) { open.*pose = seen; });
    };
    return CutsceneEditor::View{key, {this, take}};
  };
  std::vector<CutsceneEditor::View> views;
  // A shot from one view to another asks for two, the start first. Any other shot that comes here
  // has a single view, kept in from.
  if (shot.kind == ShotClip::Ab)
    views = {view("present.shot.startHere", &ShotClip::from), view("present.shot.endHere", &ShotClip::to)};
  else
    views = {view("present.shot.standHere", &ShotClip::from)};
  QueltButton& find = CreatorUI::Button(editor_->window().details(), "present.shot.find", ButtonVariant::Secondary,
                                        "directions_walk", {editor_.Get(), [this, views] { editor_->FindView(views); }},
                                        ControlSize::Small, "present.shot.find.tip");
  Factory::FillWidth(find);
}

template <class C>
void ClipInspector::Piece(const char* what, bool there, std::function<void(const std::string&)> edit,
                          std::function<std::string()> make, std::string C::* piece) {
  const std::string word(what), texts = "present.clip.";
  Box& row = CreatorUI::Row(editor_->window().details(), word + "Buttons", 8, 36);
  if (there) {
    QueltButton& change = CreatorUI::Button(row, texts + "edit" + word, ButtonVariant::Secondary, "edit",
                                            {this,
                                             [this, edit, piece] {
                                               // The id of the piece is read at the click, not when
                                               // the button is made, so the clip's present choice
                                               // is opened.
                                               const Clip* clip = editor_->film().Find(clip_);
                                               // The cast is right only while clip_ names a clip of
                                               // type C. Fill sets clip_ and makes these buttons in
                                               // one go, which keeps the two together.
                                               if (clip) edit(static_cast<const C*>(clip)->*piece);
                                             }},
                                            ControlSize::Small);
    change.node().name = "Edit" + word;
    Factory::FillWidth(change);
  }
  QueltButton& add = CreatorUI::Button(row, texts + "new" + word, ButtonVariant::Link, "add",
                                       {this,
                                        [this, edit, make, piece] {
                                          // The order matters: the piece is made, the clip is
                                          // pointed at it, and only then does its window open, so
                                          // the new piece is already in use while it is being
                                          // written.
                                          const std::string made = make();
                                          Change<C>([&](C& clip) { clip.*piece = made; });
                                          edit(made);
                                        }},
                                       ControlSize::Small);
  add.node().name = "New" + word;
  // Two buttons share the row evenly; a lone one keeps its own width.
  if (there) Factory::FillWidth(add);
}

// ---- the kinds

void ClipInspector::Add(const ShotClip& shot) {
  Node& page = editor_->window().details();
  TextField& name = CreatorUI::Field(CreatorUI::LabelledRow(page, "present.shot.name", Labels), "", shot.name,
                                     {this, [this](const std::string& typed) {
                                        Change<ShotClip>([&](ShotClip& open) { open.name = Text::Trim(typed); });
                                      }});
  name.limit = static_cast<int>(LongestName);
  name.node().name = "ShotName";
  const std::vector<QueltPath*> paths = WithId(QueltPaths::All());
  Choice<ShotClip>("present.shot.camera", ShotKinds, shot.kind, "present.shot.kind.",
                   [first = paths.empty() ? "" : paths.front()->Id()](ShotClip& open, const std::string& kind) {
                     open.kind = kind;
                     // A path shot needs a path, so the first one is filled in. A path picked
                     // earlier is kept, and switching the kind back and forth loses nothing.
                     if (kind == ShotClip::Path && open.path.empty()) open.path = first;
                   });
  // Either poses or a path place the camera, so only the rows for one of them appear. The kind is
  // part of Shape, which makes Follow swap them after a change.
  if (shot.kind != ShotClip::Path) {
    Pose<ShotClip>("present.shot.start", shot.from, [](ShotClip& open, CameraPose pose) { open.from = pose; });
    if (shot.kind == ShotClip::Ab)
      Pose<ShotClip>("present.shot.end", shot.to, [](ShotClip& open, CameraPose pose) { open.to = pose; });
    FindView(shot);
  } else if (paths.empty()) {
    // There is nothing to pick yet, and paths are laid out in the space, so the row leads out of
    // the editor to where that is done.
    CreatorLinks::Row(page, "present.shot.noPaths", "paths.panel.title",
                      {editor_.Get(), [] { CutsceneEditor::LeaveFor("points"); }});
  } else {
    CreatorPick::Options options;
    for (const QueltPath* path : paths) options.push_back({.id = path->Id(), .words = path->Name()});
    Pick<ShotClip>("present.shot.path", options, shot.path,
                   [](ShotClip& open, const std::string& id) { open.path = id; });
    Number<ShotClip>("present.shot.height", shot.height, {0.2f, 20}, "",
                     [](ShotClip& open, float height) { open.height = height; });
  }
  CreatorPick::Options targets = GuideTargets::Everything();
  // Looking at nothing is an entry of its own and comes first. It can be picked like any target,
  // and Pick shows it as a real choice.
  targets.insert(targets.begin(), {.id = "", .words = QueltLoc::Get("present.shot.lookNothing"), .here = true});
  Pick<ShotClip>("present.shot.looksAt", targets, shot.lookAt,
                 [](ShotClip& open, const std::string& target) { open.lookAt = target; });
  Choice<ShotClip>("present.shot.lens", Lenses, shot.lens, "present.shot.lens.",
                   [](ShotClip& open, const std::string& lens) { open.lens = lens; });
  Choice<ShotClip>("present.shot.motion", Motions, shot.motion, "present.shot.motion.",
                   [](ShotClip& open, const std::string& motion) { open.motion = motion; });
  Choice<ShotClip>("present.shot.next", Transitions, shot.next, "present.shot.next.",
                   [](ShotClip& open, const std::string& next) { open.next = next; });
}

// What a character says and does is written in its studio; places and paths are laid out in the space.
void ClipInspector::NothingFor(const ActClip& act) {
  Node& page = editor_->window().details();
  const std::string hint = "present.act.nothing." + act.kind;
  if (act.kind == ActClip::GoTo || act.kind == ActClip::Follow) {
    CreatorLinks::Row(page, hint, "paths.panel.title", {editor_.Get(), [] { CutsceneEditor::LeaveFor("points"); }});
    return;
  }
  const QueltCharacter* character = QueltCharacter::Get(act.character);
  const bool ofStudio = act.kind == ActClip::Say || act.kind == ActClip::Gesture;
  // The studio can help only with speech and gestures, and only if the character still exists and
  // has a definition to open. In all other cases the hint stands without a link.
  if (!ofStudio || !character || !character->Def()) return (void)CreatorUI::Hint(page, hint);
  // Only the id goes into the handler, since the character may be gone by the time of the click.
  CreatorLinks::Row(page, hint, "characters.tab.edit",
                    Action<>([id = character->Def()->id] { CharactersSection::OpenAny(id); }), "edit");
}

void ClipInspector::Add(const ActClip& act) {
  Node& page = editor_->window().details();
  Choice<ActClip>("present.act.kind", ActClip::Kinds, act.kind, "present.act.",
                  [](ActClip& open, const std::string& kind) {
                    open.kind = kind;
                    // The kind must be set first, because the values depend on it. The old value
                    // belonged to the old kind, so the first of the new ones replaces it, or
                    // nothing if there are none.
                    const CreatorPick::Options values = ActValues::Of(open);
                    open.value = values.empty() ? "" : values.front().id;
                  });
  const CreatorPick::Options values = ActValues::Of(act);
  if (values.empty()) {
    NothingFor(act);
  } else {
    Pick<ActClip>("present.act.what." + act.kind, values, act.value,
                  [](ActClip& open, const std::string& value) { open.value = value; });
  }
  // Pace matters only to acts in which the character moves to a place or along a path.
  if (act.kind == ActClip::GoTo || act.kind == ActClip::Follow) {
    Choice<ActClip>("present.act.pace", Paces, act.run ? "run" : "walk", "present.act.pace.",
                    [](ActClip& open, const std::string& pace) { open.run = pace == "run"; });
  }
  HintApart(page, "present.act.note");
}

void ClipInspector::Add(const NarrationClip& clip) {
  const PresentBlock& pieces = QueltPresent::Editing();
  if (pieces.lines.empty()) {
    CreatorUI::Hint(editor_->window().details(), "present.clip.noLines");
  } else {
    Pick<NarrationClip>("present.clip.line", OptionsOf(pieces.lines), clip.line,
                        [this](NarrationClip& open, const std::string& id) {
                          constexpr float Shortest = 0.5f;
                          open.line = id;
                          // The id is stored even if no such line is found; the clip then keeps
                          // its length.
                          const NarrationLine* line = QueltPresent::Editing().Line(id);
                          if (!line) return;
                          // The clip takes the length of its line but should end with the film: at
                          // 27 in a film of 30, a line of 5 seconds gets 3. The lower bound on
                          // what is left keeps the limits of the clamp below in order, even for a
                          // clip at the very end.
                          const float left = std::max(editor_->film().length - open.at, Shortest);
                          open.len = std::clamp(QueltPresent::LengthOf(*line), Shortest, left);
                        });
  }
  Piece<NarrationClip>(
      "Line", pieces.Line(clip.line), [](const std::string& id) { PresentWindows::EditLine(id); },
      &PresentWindows::NewLine, &NarrationClip::line);
}

void ClipInspector::Add(const MusicClip& clip) {
  Node& page = editor_->window().details();
  const MusicCue& cue = clip.cue;
  CreatorUI::Hint(page, "present.music.note");  // below the clip's time
  Choice<MusicClip>("present.music.action", MusicCue::Actions, cue.action, "present.music.",
                    [](MusicClip& open, const std::string& action) { open.cue.action = action; });
  // Track, volumes and looping concern only music that starts. The fade at the end stands outside,
  // because every action has one.
  if (cue.action == MusicCue::Play) {
    const PresentBlock& pieces = QueltPresent::Editing();
    if (pieces.tracks.empty()) {
      CreatorUI::Hint(page, "present.music.noTracks");
    } else {
      Pick<MusicClip>("present.music.track", OptionsOf(pieces.tracks), cue.track,
                      [](MusicClip& open, const std::string& track) { open.cue.track = track; });
    }
    // Runs later, once the window for adding has a track, and puts that track into the clip at
    // once. Change finds the clip again by then.
    Action<const std::string&> added(this, [this](const std::string& track) {
      Change<MusicClip>([&](MusicClip& open) { open.cue.track = track; });
    });
    // Among the fields the button lines up with the track list above it. Without tracks there is
    // only a hint above, so it gets a row of its own.
    CreatorUI::Button(pieces.tracks.empty() ? CreatorUI::Row(page, "TrackButtons", 0) : AmongFields(page, Labels),
                      "present.panel.addTrack", ButtonVariant::Link, "add",
                      Action<>([added] { PresentWindows::AddTrack(added); }), ControlSize::Small)
        .node()
        .name = "AddTrack";
    // Shown in percent, stored as a share: 45 in the field becomes 0.45 in the cue. Ducking works
    // the same way.
    Number<MusicClip>("present.music.volume", Percent(cue.volume), {0, 100}, "present.percent",
                      [](MusicClip& open, float percent) { open.cue.volume = percent / 100; });
    Number<MusicClip>(
        "present.music.duck", Percent(cue.duck), {0, 100}, "present.percent",
        [](MusicClip& open, float percent) { open.cue.duck = percent / 100; }, "present.music.duck.tip");
    Choice<MusicClip>("present.music.loop", Loops, cue.loop ? "loop" : "once", "present.music.loop.",
                      [](MusicClip& open, const std::string& loop) { open.cue.loop = loop == "loop"; });
  }
  Number<MusicClip>("present.music.fade", cue.fade, {0, 10}, "present.seconds",
                    [](MusicClip& open, float seconds) { open.cue.fade = seconds; });
}

void ClipInspector::Add(const CardClip& clip) {
  Node& page = editor_->window().details();
  const PresentBlock& pieces = QueltPresent::Editing();
  CreatorUI::Hint(page, "present.clip.cardLength");  // below the clip's time
  if (pieces.cards.empty()) {
    CreatorUI::Hint(page, "present.clip.noCards");
  } else {
    // Unlike a narration line, a newly picked card leaves the clip's length alone.
    Pick<CardClip>("present.clip.whichCard", OptionsOf(pieces.cards), clip.card,
                   [](CardClip& open, const std::string& card) { open.card = card; });
  }
  Piece<CardClip>(
      "Card", pieces.Card(clip.card), [](const std::string& id) { PresentWindows::EditCard(id); },
      &PresentWindows::NewCard, &CardClip::card);
}

void ClipInspector::Add(const FadeClip& fade) {
  Choice<FadeClip>("present.fade.dir", Directions, fade.dir, "present.fade.dir.",
                   [](FadeClip& open, const std::string& direction) { open.dir = direction; });
  CreatorUI::Hint(editor_->window().details(), "present.fade.note");
  CreatorUI::Swatches(
      Titled("present.fade.colour"), Colours, fade.colour,
      {this, [this](const std::string& colour) { Change<FadeClip>([&](FadeClip& open) { open.colour = colour; }); }});
}

// ---- the film as a whole

void ClipInspector::Switch(std::string_view key, bool CutsceneBlock::* setting) {
  // One method serves all of the film's flags through the member pointer. They belong to the film
  // and not to a clip, so the change goes straight to the draft instead of through Change.
  Toggle& toggle = CreatorUI::SwitchRow(
      editor_->window().details(), key, {}, editor_->film().*setting,
      {this, [this, setting](bool on) { editor_->draft().Do([&](CutsceneBlock& film) { film.*setting = on; }); }},
      std::string(key) + ".tip");
  // The name goes to the row around the switch: "present.cutscene.skippable" gives
  // "Toggle_skippable".
  toggle.node().parent()->name = "Toggle_" + std::string(key.substr(key.rfind('.') + 1));
}

void ClipInspector::AddFilm() {
  Node& page = editor_->window().details();
  CreatorUI::Overline(page, "present.cutscene.kicker");
  CreatorUI::Hint(page, "present.cutscene.pick.line");
  CreatorUI::Hint(page, "present.cutscene.charactersNote");
  NumberField("present.cutscene.length", editor_->film().length, {FilmLanes::ShortestFilm, FilmLanes::LongestFilm},
              "present.seconds",
              [this](float seconds) {
                // SetLength has the last word on the length. The film is therefore read again
                // after the change, and the field shows what was really kept rather than what was
                // typed.
                editor_->draft().Do([&](CutsceneBlock& film) { FilmLanes::SetLength(film, seconds); });
                return editor_->film().length;
              })
      .node()
      .name = "Length";
  Switch("present.cutscene.skippable", &CutsceneBlock::skippable);
  Switch("present.cutscene.letterbox", &CutsceneBlock::letterbox);
  Switch("present.cutscene.subtitles", &CutsceneBlock::forceSubtitles);
  CreatorUI::DeleteButton(CreatorUI::Row(page, "Delete", 0, 40), "present.cutscene.delete",
                          {editor_.Get(), &CutsceneEditor::Delete}, ControlSize::Small)
      .node()
      .name = "DeleteCutscene";
}

}  // namespace Quelt::Creator
