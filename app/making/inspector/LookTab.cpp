/*
 * Builds the inspector page for how a thing looks, sounds or shines, with rows chosen by its kind.
 * AddRows picks the method for that kind, then adds the tag and the rows of ObjectRows. Values
 * travel two ways: those kept in the props are written through Change or Of, while lamps and words
 * are read from the live scene and written as named calls, which Tell puts together. OnFill
 * functions bring the controls up to date with the thing, and AwaitWords hands a newly placed text
 * to AddWords through fresh.
 */
#include "app/making/inspector/LookTab.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/inspector/ObjectRows.h"
#include "app/making/inspector/PacedChanges.h"
#include "app/making/inspector/SkyChoice.h"
#include "app/making/panels/ObjectKind.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/looks/QueltPaint.h"
#include "app/space/looks/SceneLookPresets.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/media/QueltPdfBoard.h"
#include "app/space/nodes/ElementText.h"
#include "app/space/nodes/ObjectNetworkTagger.h"
#include "base/Text.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltNumbers, UI::QueltObjectKinds;
using Kind = QueltObjectKinds::Kind;

namespace {

constexpr int LongestText = 5000;  // longer ones are documents
constexpr std::string_view Rounds = "0", OneDigit = "0.0";

std::string Metres(float value) { return QueltNumbers::Say(value, Rounds) + " m"; }
std::string Seconds(float value) { return QueltNumbers::Say(value, OneDigit) + " s"; }
std::string Degrees(float value) { return QueltNumbers::Say(value, Rounds) + "°"; }
std::string Plain(float value) { return QueltNumbers::Say(value, OneDigit); }
std::string Whole(float value) { return QueltNumbers::Say(value, Rounds); }

// In the same order as the values me, room and later that OneOf is given beside it.
const CreatorUI::Keys Audiences{"look.audience.me", "look.audience.room", "look.audience.later"};

// The colour that a thing has by itself.
Color OwnColour(const RuntimeMadeObject& object) {
  // The first part that belongs to this thing and has a material decides; without one the colour
  // is white.
  for (const Renderer* part : object.node().AllBelow<Renderer>()) {
    if (RuntimeMadeObject::Holds(object.node(), *part) && part->material()) return QueltPaint::ColourOf(*part);
  }
  return {1, 1, 1};
}

// Null if the thing is gone or has no such part, so callers must check.
template <class T>
T* PartIn(const SelectionRows::Thing& thing) {
  return thing.element ? thing.element->node().Below<T>() : nullptr;
}

// Falls back to one default light, so that the rows can read a field without a check.
const Light& LampOf(const SelectionRows::Thing& thing) {
  static const Light none;
  const Light* light = PartIn<Light>(thing);
  return light ? *light : none;
}

bool IsFilm(const RuntimeMadeObject& object) { return QueltObjectKinds::Of(object.mytype) == Kind::Video; }

// The placed text whose words wait to be typed. AwaitWords sets it, and AddWords clears it when it
// builds the page for that text.
PerRun<Ref<RuntimeMadeObject>> fresh;

// Words stand on their foot as all things do, unless their makers have said about which point they grow.
void GrowUpwards(const SelectionRows::Thing& thing, float letters) {
  // Has to run before the new size is sent, as it reckons from the old one. Going from size 8 to
  // 12 with words 2 high, they rise by (1.5 - 1) * 2 / 2 = 0.5, half of the added height.
  const auto* words = PartIn<ElementText>(thing);
  auto* target = thing.element ? thing.element->node().Get<QueltEditTarget>() : nullptr;
  // Things with a pivot of their own stay where they are, and a letter size of zero could not be
  // divided by below.
  if (!words || !target || thing.props.hasPivot || !target->CanWrite() || words->LetterSize() <= 0) return;
  const float rises = (letters / words->LetterSize() - 1) * words->Size().y / 2;
  (*RuntimeMadeObject::Changing)(*thing.element);
  Editing::EditPose pose = target->Pose();
  pose.Position += pose.Rotation * Up * rises;
  target->MoveTo(pose);
}

// The page is still being built.
Task<> TypeSoon(Ref<TextField> field) {
  co_await NextFrame();
  // The page may be gone again after that frame, and the field with it.
  if (!field) co_return;
  field->StartTyping();
  field->SelectAll();
}

}  // namespace

// Kinds with rows of their own are let in outright and characters are left out. The others come in
// only when ObjectRows has something to say about them.
bool LookTab::Applies(const RuntimeMadeObject& object) const {
  switch (KindOf(object)) {
    case Kind::Model:
    case Kind::Image:
    case Kind::Image360:
    case Kind::Video:
    case Kind::Video360:
    case Kind::Skybox:
    case Kind::Audio:
    case Kind::Light:
    case Kind::Text:
    case Kind::Document: return true;
    case Kind::Character: return false;
    // A zone or a list of tasks has only its mark.
    case Kind::Other: return !QueltRecords::HidesWords(object) && !ObjectRows::Said(object).empty();
    default: return !ObjectRows::Said(object).empty();
  }
}

// Joins things that decide which rows are built: the kind, whether it is a film, which matters for
// a sky, and what ObjectRows says. A new condition of that sort in the rows belongs in here as
// well.
std::string LookTab::Said(const RuntimeMadeObject& object) const {
  return std::to_string(static_cast<int>(KindOf(object))) + (IsFilm(object) ? "film" : "") + ObjectRows::Said(object);
}

void LookTab::AddRows() {
  switch (const Kind kind = KindOf(*object())) {
    case Kind::Model: AddModel(); break;
    case Kind::Image: AddPicture(); break;
    case Kind::Image360: AddMode(); break;
    case Kind::Video:
    case Kind::Video360:
    case Kind::Audio: AddMedia(kind); break;
    case Kind::Skybox: AddSky(); break;
    case Kind::Light: AddLamp(); break;
    case Kind::Text: AddWords(); break;
    case Kind::Document: AddDocument(); break;
    default: break;
  }
  AddTag();
  ObjectRows::Build(page(), *object());
}

// A word above it, for those in the room who look for it.
void LookTab::AddTag() {
  if (!object()->node().Get<ObjectNetworkTagger>()) return;
  Box& row = CreatorUI::LabelledRow(page(), "object.tag", InspectorTab::LabelWidth, "object.tag.tip");
  TextField& field = CreatorUI::Field(row, "object.tag.placeholder", "", {}, -1, false, 36);
  field.limit = 40;
  // Nothing is sent if the field was left unaltered. Blanks alone are trimmed to an empty word,
  // which counts as taking the tag away.
  field.ended.Listen(Action<const std::string&>(&field, [this, &field](const std::string& typed) {
    if (!field.altered()) return;
    const std::string word = Text::Trim(typed);
    for (const Thing& thing : things()) {
      if (auto* view = thing.element ? thing.element->node().Get<NetView>() : nullptr) view->Keep("TagObjectRPC", word);
    }
    UI::QueltToasts::ShowQuiet(QueltLoc::Get(word.empty() ? "feedback.untagged" : "feedback.tagged"), "check_circle",
                               2);
  }));
  OnFill([this, &field] {
    const auto* tag = object()->node().Get<ObjectNetworkTagger>();
    // While somebody is typing the text is theirs, and a tag that comes in must not overwrite it.
    if (tag && !field.typing() && field.text() != tag->myTag) field.SetQuietly(tag->myTag);
  });
}

// Makes a value that is written as a named call to each selected thing instead of through Change.
// T is what the control shows and Told is what gets sent; told turns the one into the other.
template <class Told, class T>
SelectionRows::Value<T> LookTab::Tell(std::string call, std::function<T(const Thing&)> read,
                                      std::function<Told(T)> told) {
  return {std::move(read), [this, call = std::move(call), told = std::move(told)](const T& value, bool paced) {
            for (const Thing& thing : things()) {
              if (thing.element) PacedChanges::Send<Told>(*thing.element, call, told(value), paced);
            }
          }};
}

// ---- models

void LookTab::AddModel() {
  Value<bool> painted = Of(&Props::painted);
  // Paint begins with the colour that the thing has, and asks for another one.
  painted.write = [this](bool on, bool) {
    // Looked up before Change, which stores a paint and would hide that this is the first time.
    const bool first = on && props().paint.empty();
    Change([&](const Thing& thing, Props& props) {
      // A thing without paint starts from its own colour and one with paint keeps it. Switching
      // off leaves the paint stored for the next time.
      const Color own = props.paint.empty() ? OwnColour(*thing.element) : props.Paint();
      props.painted = on;
      if (on) props.SetPaint(own);
    });
    Fill();
    // Fill goes first, so that the page knows of the new state before the button in the paint row
    // is pressed.
    if (first) page().Child("look.paint")->Below<::Button>()->Press();
  };
  Turn("look.painted", painted);
  Node& paint = Paint(
      "look.paint",
      {[](const Thing& thing) { return thing.props.painted ? thing.props.Paint() : Color{1, 1, 1}; },
       [this](Color color, bool paced) { Change([&](const Thing&, Props& props) { props.SetPaint(color); }, paced); }});
  Only(paint, [this] { return props().painted; });
  SlideFine("look.reach", 0, 30, &Metres, Of(&Props::reach));
  Turn("look.fullDetail", Of(&Props::fullDetail));
}

// ---- pictures, films and sounds

void LookTab::AddGrowing() {
  Turn("look.grow", Of(&Props::grow));
  SlideFine("look.reach", 0, 30, &Metres, Of(&Props::reach));
}

// Whether it hangs in the space or is around people.
void LookTab::AddMode() {
  Value<int> mode = OneOf(&Props::mode, {"flat", "sphere", "sky"});
  // The choice is not written here but handed to SkyChoice, together with all the selected things
  // that still exist.
  mode.write = [this](int chosen, bool) {
    const char* modes[]{"flat", "sphere", "sky"};
    std::vector<RuntimeMadeObject*> all;
    for (const Thing& thing : things()) {
      if (thing.element) all.push_back(thing.element.Get());
    }
    SkyChoice::Show(std::move(all), modes[std::clamp(chosen, 0, 2)]);
  };
  Choose("look.mode", {"look.mode.flat", "look.mode.sphere", "look.mode.sky"}, mode, "look.mode.tip");
}

void LookTab::AddPicture() {
  Choose("look.frame", {"look.frame.asIs", "look.frame.wide", "look.frame.tall", "look.frame.square"},
         OneOf(&Props::frame, {"", "16:9", "9:16", "1:1"}));
  Choose("look.fit", {"look.fit.fill", "look.fit.inside", "look.fit.plate"},
         OneOf(&Props::fit, {"fill", "fit", "plate"}));
  // Stored as -1, 0 or 1 and chosen as 0, 1 or 2. Stored values beyond that read as the nearest
  // end, so 5 shows as front.
  Choose("look.drawOrder", {"look.drawOrder.behind", "look.drawOrder.normal", "look.drawOrder.front"},
         {[](const Thing& thing) { return std::clamp(thing.props.drawOrder, -1, 1) + 1; },
          [this](int chosen, bool paced) {
            Change([&](const Thing&, Props& props) { props.drawOrder = chosen - 1; }, paced);
          }});
  AddGrowing();
  AddMode();
}

void LookTab::AddSky() {
  // A sky can be a film as well: IsFilm goes by mytype, not by the kind that led to this page.
  if (IsFilm(*object())) {
    AddTransport();
    Slide("look.volume", 0, 1, &QueltNumbers::Percent, Of(&Props::volume));
  }
  CreatorUI::Overline(page(), "sky.title");
  Paint("sky.tint", {[](const Thing& thing) { return thing.props.Tint(); },
                     [this](Color color, bool paced) {
                       Change([&](const Thing&, Props& props) { props.SetTint(color); }, paced);
                     }});
  Slide("sky.brightness", 0, 4, &Plain, Of(&Props::exposure));
  Value<float> turn = Of(&Props::turn);
  // The slider spans 0 to 360, so the stored turn is brought into positive degrees for reading
  // only; writing stays as Of made it.
  turn.read = [](const Thing& thing) { return PositiveDegrees(thing.props.turn); };
  Slide("sky.turn", 0, 360, &Degrees, turn);
  Value<float> blur = Of(&Props::blur);
  blur.read = [](const Thing& thing) { return Clamp01(thing.props.blur); };
  Slide("sky.blur", 0, 1, &QueltNumbers::Percent, blur);
  AddMode();
}

void LookTab::AddTransport() {
  Box& row = CreatorUI::LabelledRow(page(), "look.play", InspectorTab::LabelWidth);
  row.node().name = "Transport";
  // The state is asked of object() alone, while the buttons act on all the selected things.
  auto runs = [this] {
    auto* media = object() ? object()->node().Get<QueltElementTraits>() : nullptr;
    return media && media->Running();
  };
  auto each = [this](const std::function<void(RuntimeMadeObject&)>& act) {
    for (const Thing& thing : things()) {
      if (thing.element) act(*thing.element);
    }
  };
  QueltButton& play = CreatorUI::IconButton(row, "Play", "play_arrow", "look.play",
                                            {this,
                                             [each, runs] {
                                               // Decided once, before the loop: in a mixed
                                               // selection all the things then get the same order,
                                               // rather than each flipping its own state.
                                               const bool begins = !runs();
                                               each([&](RuntimeMadeObject& one) { one.SetMediaPlaying(begins); });
                                             }},
                                            ControlSize::Small);
  CreatorUI::IconButton(row, "Stop", "stop", "look.stop",
                        {this,
                         [each] {
                           each([](RuntimeMadeObject& one) {
                             if (auto* media = one.node().Get<QueltElementTraits>()) media->StopFor(one);
                           });
                         }},
                        ControlSize::Small);
  // The -1 equals neither state, so the first fill sets the picture in any case.
  OnFill([&play, runs, was = -1]() mutable {
    const int now = runs();
    if (std::exchange(was, now) != now) play.ShowPicture(now ? "pause" : "play_arrow");
  });
}

void LookTab::AddMedia(Kind kind) {
  const bool sound = kind == Kind::Audio;
  AddTransport();
  Slide("look.volume", 0, 1, &QueltNumbers::Percent, Of(&Props::volume));
  if (sound) {
    Turn("look.spatial", Of(&Props::spatial));
    Only(SlideFine("look.range", 1, 100, &Metres, Of(&Props::range)), [this] { return props().spatial; });
    SlideFine("look.reach", 0, 30, &Metres, Of(&Props::reach));
  } else if (kind == Kind::Video) {
    // Films of the kind Video360 go without these rows.
    AddGrowing();
  }
  Choose(sound ? "look.audience" : "look.audience.video", Audiences, OneOf(&Props::audience, {"me", "room", "later"}));
  if (!sound) AddMode();
}

// ---- lamps

void LookTab::AddLamp() {
  // Pairs the call that changes a figure with the field of Light that shows it; the number goes
  // out as it is.
  auto figure = [&](const char* call, float Light::* field) {
    return Tell<float, float>(call, [field](const Thing& thing) { return LampOf(thing).*field; }, std::identity());
  };
  Turn("look.lightOn",
       {[](const Thing& thing) { return !thing.props.lightOff; },
        [this](bool on, bool paced) { Change([&](const Thing&, Props& props) { props.lightOff = !on; }, paced); }});
  // As the room numbers them.
  Choose("look.lightType", {"look.light.sun", "look.light.street", "look.light.park"},
         Tell<int32_t, int>(
             "ChangeType",
             [](const Thing& thing) {
               const Light::Kind kind = LampOf(thing).kind;
               // Has to match the order of the three labels above, as this number is both the
               // choice shown and the one sent.
               return kind == Light::Kind::Sun ? 0 : kind == Light::Kind::Spot ? 1 : 2;
             },
             [](int chosen) { return static_cast<int32_t>(chosen); }));
  Paint("look.colour", Tell<std::string, Color>(
                           "ChangeColor", [](const Thing& thing) { return LampOf(thing).color; },
                           [](Color now) { return QueltElementProps::Written(now) + "FF"; }));
  SlideFine("look.intensity", 0, 8, &Plain, figure("ChangeIntensity", &Light::intensity));
  auto kind = [this] { return LampOf(leading()).kind; };
  // Older scenes have another one as well, which would go before it.
  Value<float> range = figure("ChangeRange", &Light::range);
  // The capture copies the write that Tell made before this one takes its place. The stored
  // lightRange is set to 0 first, and only then is the new range told.
  range.write = [this, tell = range.write](float metres, bool paced) {
    Change([](const Thing&, Props& props) { props.lightRange = 0; }, paced);
    tell(metres, paced);
  };
  Only(SlideFine("look.lightRange", 1, 100, &Metres, range), [kind] { return kind() != Light::Kind::Sun; });
  auto spot = [kind] { return kind() == Light::Kind::Spot; };
  Only(Slide("look.lightAngle", 1, 179, &Whole, figure("ChangeAngle", &Light::angle)), spot);
  Only(Slide("look.lightSoft", 0, 1, &QueltNumbers::Percent, Of(&Props::lightSoft)), spot);
  Turn("object.randomColours", Of(&Props::lightRandom));
  Only(Slide("object.randomTime", 0.2f, 10, &Seconds, Of(&Props::lightRandomEvery)),
       [this] { return props().lightRandom; });
}

// ---- words

void LookTab::AwaitWords(RuntimeMadeObject& placed) {
  if (DeviceManager::IsMobile()) return;
  // The words can be looked at only once the data is known, so the check waits for that. A text
  // that no longer has the default words is left alone. Here fresh is set before the tab is
  // opened, because AddWords looks at it while building the page.
  placed.WhenKnown({&placed, [&placed] {
                      const auto* text = dynamic_cast<const TPTexte*>(placed.objectData.get());
                      if (!text || text->Text != QueltLoc::Get("objects.text.default")) return;
                      fresh = Ref(placed);
                      QueltInspectorTabs::OpenSoon("look");
                    }});
}

void LookTab::AddWords() {
  Value<std::string> said{[](const Thing& thing) {
                            const auto* words = PartIn<ElementText>(thing);
                            return words ? words->label->text() : std::string();
                          },
                          {}};
  // A text goes by its words, unless somebody gave it a name.
  said.write = [this, read = said.read](const std::string& typed, bool paced) {
    for (const Thing& thing : things()) {
      if (!thing.element) continue;
      // Compared before the new words go out, since a name counts as given when it differs from
      // the old words. A text that is named Hello and says Hello is renamed along with its words;
      // one named Door keeps that name.
      const bool named = thing.element->myName != read(thing);
      PacedChanges::Send<std::string>(*thing.element, "UpdateTextMessage", typed, paced);
      if (!named) thing.element->SetPhotonName(typed);
    }
  };
  TextField& field = Write("look.words", LongestText, said);
  if (object() && *fresh == object()) {
    // Cleared at once, so that building the page again does not start the typing a second time.
    fresh = Ref<RuntimeMadeObject>();
    TypeSoon(Ref(field)).Forget();
  }
  Node& full = CreatorUI::Hint(page(), "look.words.full", {LongestText}).node();
  // Goes by the field's own changes and not by the fills, so the hint comes up with the very
  // letter that reaches the limit.
  field.changed.Listen(Action<const std::string&>(
      &full, [&full](const std::string& typed) { full.SetActive(Text::Length(typed) >= LongestText); }));
  full.name = "Full";
  full.SetActive(false);
  Value<float> size = Tell<float, float>(
      "UpdateTextSize",
      [](const Thing& thing) {
        const auto* words = PartIn<ElementText>(thing);
        return words ? words->LetterSize() : 8;
      },
      std::identity());
  size.write = [this, tell = size.write](float letters, bool paced) {
    for (const Thing& thing : things()) GrowUpwards(thing, letters);
    tell(letters, paced);
  };
  SlideFine("look.size", 0.2f, 40, &Plain, size);
  Paint("look.colour", Tell<std::string, Color>(
                           "UpdateTextColor",
                           [](const Thing& thing) {
                             const auto* words = PartIn<ElementText>(thing);
                             return words ? words->label->color() : Color{1, 1, 1};
                           },
                           [](Color now) { return QueltElementProps::Written(now) + "FF"; }));
}

// ---- documents

void LookTab::AddDocument() {
  // Looked up on each use, as the object or its board may be gone by then.
  auto board = [this] { return object() ? object()->node().Get<QueltPdfBoard>() : nullptr; };
  Box& row = CreatorUI::LabelledRow(page(), "pdf.goTo", InspectorTab::LabelWidth);
  row.node().name = "Pager";
  auto step = [this, board](int by) {
    return Action<>(this, [board, by] {
      if (board()) board()->Step(by);
    });
  };
  QueltButton& back =
      CreatorUI::IconButton(row, "PagePrevious", "chevron_left", "pdf.previous", step(-1), ControlSize::Small);
  ::Label& said = CreatorUI::Words(row, "", TextRole::BodySmall);
  said.SetAlign(AlignX::Center, AlignY::Middle);
  Factory::Size(said, -1, -1, 1);
  QueltButton& next = CreatorUI::IconButton(row, "PageNext", "chevron_right", "pdf.next", step(1), ControlSize::Small);
  OnFill([board, &back, &next, &said] {
    const int page = board() ? board()->Page() : 0, count = board() ? board()->Count() : 0;
    // On page 1 of 10 only the forward arrow works, on page 10 only the back one. While the count
    // is 0 the words say either that the document is unavailable or that it is loading.
    said.SetText(count                               ? QueltPdfLibrary::Saying(page, count)
                 : board() && board()->Unavailable() ? QueltLoc::Get("pdf.unavailable")
                                                     : QueltLoc::Get("pdf.loading"));
    back.SetInteractable(page > 1 && count);
    next.SetInteractable(page < count);
  });
  // The range from 1 to 1 is only a start; the fill below widens it once the count is known.
  Node& start = Slide("pdf.startPage", 1, 1, &Whole,
                      {[](const Thing& thing) { return static_cast<float>(std::max(thing.props.page, 1)); },
                       [this](float page, bool paced) {
                         Change([&](const Thing&, Props& props) { props.page = Numbers::RoundToInt(page); }, paced);
                       }});
  Slider& pages = *start.Below<Slider>();
  OnFill([this, board, &pages] {
    // The stored page counts too: with 12 stored and no count yet the range is 1 to 12, so the
    // slider has room for it.
    const int most = std::max({1, board() ? board()->Count() : 0, props().page});
    if (pages.max() != static_cast<float>(most)) pages.SetRange(1, static_cast<float>(most), true);
  });
  Choose("pdf.pagesFor", Audiences, OneOf(&Props::pagesFor, {"me", "room", "later"}));
  Choose("pdf.turners", {"pdf.turners.all", "pdf.turners.editors"}, OneOf(&Props::turners, {"all", "editors"}));
  AddGrowing();
}

}  // namespace Quelt::Creator
