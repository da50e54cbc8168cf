#include "app/making/inspector/LookTab.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/interface/widgets/QueltColourPicker.h"
#include "app/making/inspector/ObjectRows.h"
#include "app/making/inspector/PacedChanges.h"
#include "app/making/panels/ObjectKind.h"
#include "app/space/elements/ElementText.h"
#include "app/space/looks/QueltPaint.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/media/QueltPdfBoard.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltNumbers, UI::QueltObjectKinds;
using Kind = QueltObjectKinds::Kind;

namespace {

constexpr float LabelWidth = 104;
constexpr int LongestText = 5000;  // longer ones are documents
constexpr std::string_view Rounds = "0", OneDigit = "0.0";

std::string Metres(float value) { return QueltNumbers::Format(value, Rounds) + " m"; }
std::string Seconds(float value) { return QueltNumbers::Format(value, OneDigit) + " s"; }
std::string Plain(float value) { return QueltNumbers::Format(value, OneDigit); }
std::string Whole(float value) { return QueltNumbers::Format(value, Rounds); }

const CreatorUI::Keys Audiences{"look.audience.me", "look.audience.room", "look.audience.later"};

// The colour that a thing has by itself.
Color OwnColour(const RuntimeMadeObject& object) {
  for (const Renderer* part : object.node().AllBelow<Renderer>()) {
    if (RuntimeMadeObject::Holds(object.node(), *part) && part->material()) return QueltPaint::ColourOf(*part);
  }
  return {1, 1, 1};
}

}  // namespace

bool LookTab::Applies(const RuntimeMadeObject& object) const {
  switch (KindOf(object)) {
    case Kind::Model:
    case Kind::Image:
    case Kind::Image360:
    case Kind::Video:
    case Kind::Video360:
    case Kind::Audio:
    case Kind::Light:
    case Kind::Text:
    case Kind::Document: return true;
    default: return !ObjectRows::Said(object).empty();
  }
}

std::string LookTab::Said(const RuntimeMadeObject& object) const {
  return std::to_string(static_cast<int>(KindOf(object))) + ObjectRows::Said(object);
}

void LookTab::AddRows() {
  switch (const Kind kind = KindOf(*object_)) {
    case Kind::Model: AddModel(); break;
    case Kind::Image: AddPicture(); break;
    case Kind::Video:
    case Kind::Video360:
    case Kind::Audio: AddMedia(kind); break;
    case Kind::Light: AddLamp(); break;
    case Kind::Text: AddWords(); break;
    case Kind::Document: AddDocument(); break;
    default: break;
  }
  ObjectRows::Build(*page_, *object_);
}

// ---- where values come from

template <class T>
LookTab::Value<T> LookTab::Of(T Props::* field) {
  return {[this, field] { return props_.*field; },
          [this, field](T value, bool paced) { Change([&](Props& props) { props.*field = value; }, paced); }};
}

// What the list lacks shows as the first.
LookTab::Value<int> LookTab::OneOf(std::string Props::* field, std::vector<std::string> values) {
  auto index = [this, field, values] {
    const auto found = std::ranges::find(values, props_.*field);
    return found == values.end() ? 0 : static_cast<int>(found - values.begin());
  };
  return {index, [this, field, values](int chosen, bool paced) {
            Change([&](Props& props) { props.*field = values[static_cast<size_t>(chosen)]; }, paced);
          }};
}

template <class Told, class T>
LookTab::Value<T> LookTab::Tell(std::string call, std::function<T()> read, std::function<Told(T)> told) {
  return {std::move(read), [this, call = std::move(call), told = std::move(told)](T value, bool paced) {
            if (object_) PacedChanges::Send<Told>(*object_, call, told(value), paced);
          }};
}

// ---- rows

Node& LookTab::Slide(std::string_view key, float from, float to, CreatorUI::Say say, Value<float> value) {
  Slider& bar = CreatorUI::SliderRow(*page_, key, from, to, value.read(), std::move(say),
                                     Action<float>(object_.Get(),
                                                   [this, write = value.write](float now) {
                                                     if (!filling_) write(now, true);
                                                   }),
                                     LabelWidth);
  OnFill([&bar, read = value.read] {
    if (bar.held() || bar.value() == read()) return;
    bar.SetQuietly(read());
    CreatorUI::SayValue(bar);
  });
  return *bar.node().parent();
}

Node& LookTab::Turn(std::string_view key, Value<bool> value) {
  Toggle& toggle = CreatorUI::SwitchRow(
      *page_, key, "", value.read(), Action<bool>(object_.Get(), [write = value.write](bool on) { write(on, false); }));
  OnFill([&toggle, read = value.read] {
    if (toggle.isOn() != read()) toggle.SetQuietly(read());
  });
  return *toggle.node().parent();
}

Node& LookTab::Choose(std::string_view key, const Keys& options, Value<int> value) {
  Box& row = CreatorUI::LabelledRow(*page_, key, LabelWidth);
  std::vector<std::string> words;
  for (std::string_view option : options) words.push_back(QueltLoc::Get(option));
  DropDown& list = CreatorUI::Dropdown(
      row, words, value.read(), Action<int>(object_.Get(), [write = value.write](int now) { write(now, false); }));
  OnFill([&list, read = value.read] {
    if (!list.isOpen() && list.value() != read()) list.SetQuietly(read());
  });
  return row;
}

Node& LookTab::Paint(std::string_view key, Value<Color> value) {
  Box& row = CreatorUI::LabelledRow(*page_, key, LabelWidth);
  Image& swatch = Factory::Panel(row, "Swatch", ColorRole::SurfaceSunken, 6);
  swatch.node().Get<UI::QueltThemedImage>()->SetEnabled(false);
  Factory::Size(swatch, -1, 26, 1);
  CreatorUI::Loose(Factory::Outline(swatch, "Edge", ColorRole::Border, 6));
  ::Label& code = CreatorUI::Words(row, "", TextRole::Caption);
  code.SetWrap(false).SetAlign(AlignX::Right, AlignY::Middle);
  Factory::Size(code, 60, 22, 0);
  auto show = [&swatch, &code](const Color& color) {
    swatch.SetColor(color.WithAlpha(1));
    code.SetText(QueltElementProps::Written(color));
  };
  swatch.node()
      .Add<::Button>([&](::Button& made) {
        made.target = swatch;
        made.tinted = false;
      })
      .clicked.Listen(Action<>(&swatch, [&swatch, show, write = value.write] {
        UI::QueltColourPicker::Open(swatch.color(), &swatch.box(), Action<Color>(&swatch, [show, write](Color now) {
                                      show(now);
                                      write(now, true);
                                    }));
      }));
  OnFill([show, read = value.read] { show(read()); });
  return row;
}

void LookTab::Write(std::string_view key, Value<std::string> value) {
  CreatorUI::Label(*page_, key, TextRole::BodySmall, ColorRole::TextSecondary);
  TextField& field = CreatorUI::Area(*page_, key, value.read(), {});
  field.limit = LongestText;
  field.ended.Listen(Action<const std::string&>(&field, [&field, value](const std::string& typed) {
    if (!field.cancelled() && typed != value.read()) value.write(typed, false);
  }));
  Node& full = CreatorUI::Hint(*page_, "look.words.full", {LongestText}).node();
  field.changed.Listen(Action<const std::string&>(
      &full, [&full](const std::string& typed) { full.SetActive(Text::Length(typed) >= LongestText); }));
  full.name = "Full";
  full.SetActive(false);
  OnFill([&field, read = value.read] {
    if (!field.typing() && field.text() != read()) field.SetQuietly(read());
  });
}

// ---- kinds

void LookTab::AddModel() {
  Value<bool> painted = Of(&Props::painted);
  // Paint begins with the colour that the thing has, and asks for another one.
  painted.write = [this](bool on, bool) {
    const bool first = on && props_.paint.empty();
    const Color own = first ? OwnColour(*object_) : props_.Paint();
    Change(
        [&](Props& props) {
          props.painted = on;
          if (on) props.SetPaint(own);
        },
        false);
    Fill();
    if (first) page_->Child("look.paint")->Below<::Button>()->Press();
  };
  Turn("look.painted", painted);
  Node& paint = Paint(
      "look.paint", {[this] { return props_.painted ? props_.Paint() : Color{1, 1, 1}; },
                     [this](Color color, bool paced) { Change([&](Props& props) { props.SetPaint(color); }, paced); }});
  Only(paint, [this] { return props_.painted; });
  Slide("look.reach", 0, 30, &Metres, Of(&Props::reach));
  Turn("look.fullDetail", Of(&Props::fullDetail));
}

void LookTab::AddGrowing() {
  Turn("look.grow", Of(&Props::grow));
  Slide("look.reach", 0, 30, &Metres, Of(&Props::reach));
}

void LookTab::AddPicture() {
  Choose("look.frame", {"look.frame.asIs", "look.frame.wide", "look.frame.tall", "look.frame.square"},
         OneOf(&Props::frame, {"", "16:9", "9:16", "1:1"}));
  Choose("look.fit", {"look.fit.fill", "look.fit.inside", "look.fit.plate"},
         OneOf(&Props::fit, {"fill", "fit", "plate"}));
  Choose("look.drawOrder", {"look.drawOrder.behind", "look.drawOrder.normal", "look.drawOrder.front"},
         {[this] { return std::clamp(props_.drawOrder, -1, 1) + 1; },
          [this](int chosen, bool paced) { Change([&](Props& props) { props.drawOrder = chosen - 1; }, paced); }});
  AddGrowing();
}

void LookTab::AddTransport() {
  Box& row = CreatorUI::LabelledRow(*page_, "look.play", LabelWidth);
  row.node().name = "Transport";
  auto media = [this] { return object_ ? object_->node().Get<QueltElementTraits>() : nullptr; };
  QueltButton& play = CreatorUI::IconButton(row, "Play", "play_arrow", "look.play",
                                            {this,
                                             [this, media] {
                                               if (media()) object_->SetMediaPlaying(!media()->Running());
                                             }},
                                            ControlSize::Small);
  CreatorUI::IconButton(row, "Stop", "stop", "look.stop",
                        {this,
                         [this] {
                           if (!object_) return;
                           object_->SetMediaPlaying(false);
                           object_->SetMediaTime(0);
                         }},
                        ControlSize::Small);
  OnFill([&play, media, was = -1]() mutable {
    const int runs = media() && media()->Running();
    if (std::exchange(was, runs) != runs) play.ShowPicture(runs ? "pause" : "play_arrow");
  });
}

void LookTab::AddMedia(Kind kind) {
  const bool sound = kind == Kind::Audio;
  AddTransport();
  Slide("look.volume", 0, 1, &QueltNumbers::Percent, Of(&Props::volume));
  if (sound) {
    Turn("look.spatial", Of(&Props::spatial));
    Only(Slide("look.range", 1, 100, &Metres, Of(&Props::range)), [this] { return props_.spatial; });
    Slide("look.reach", 0, 30, &Metres, Of(&Props::reach));
  } else if (kind == Kind::Video) {
    AddGrowing();
  }
  Choose(sound ? "look.audience" : "look.audience.video", Audiences, OneOf(&Props::audience, {"me", "room", "later"}));
}

void LookTab::AddLamp() {
  auto lamp = [this]() -> const Light& {
    static const Light none;
    auto* light = object_ ? object_->node().Below<Light>() : nullptr;
    return light ? *light : none;
  };
  auto figure = [&](const char* call, float Light::* field) {
    return Tell<float, float>(call, [lamp, field] { return lamp().*field; }, std::identity());
  };
  Turn("look.lightOn", {[this] { return !props_.lightOff; },
                        [this](bool on, bool paced) { Change([&](Props& props) { props.lightOff = !on; }, paced); }});
  // As the room numbers them.
  Choose("look.lightType", {"look.light.sun", "look.light.street", "look.light.park"},
         Tell<int32_t, int>(
             "ChangeType",
             [lamp] { return lamp().kind == Light::Kind::Sun    ? 0
                             : lamp().kind == Light::Kind::Spot ? 1
                                                                : 2; },
             [](int chosen) { return static_cast<int32_t>(chosen); }));
  Paint("look.colour", Tell<std::string, Color>(
                           "ChangeColor", [lamp] { return lamp().color; },
                           [](Color now) { return QueltElementProps::Written(now) + "FF"; }));
  Slide("look.intensity", 0, 8, &Plain, figure("ChangeIntensity", &Light::intensity));
  Only(Slide("look.lightRange", 1, 100, &Metres, figure("ChangeRange", &Light::range)),
       [lamp] { return lamp().kind != Light::Kind::Sun; });
  auto spot = [lamp] { return lamp().kind == Light::Kind::Spot; };
  Only(Slide("look.lightAngle", 1, 179, &Whole, figure("ChangeAngle", &Light::angle)), spot);
  Only(Slide("look.lightSoft", 0, 1, &QueltNumbers::Percent, Of(&Props::lightSoft)), spot);
  Turn("object.randomColours", Of(&Props::lightRandom));
  Only(Slide("object.randomTime", 0.2f, 10, &Seconds, Of(&Props::lightRandomEvery)),
       [this] { return props_.lightRandom; });
}

void LookTab::AddWords() {
  auto words = [this] { return object_ ? object_->node().Below<ElementText>() : nullptr; };
  Value<std::string> said = Tell<std::string, std::string>(
      "UpdateTextMessage", [words] { return words() ? words()->label->text() : std::string(); }, std::identity());
  // It goes by its words, unless somebody gave it a name.
  said.write = [this, tell = said.write, read = said.read](const std::string& typed, bool paced) {
    const bool named = object_ && object_->myName != read();
    tell(typed, paced);
    if (object_ && !named) object_->SetPhotonName(typed);
  };
  Write("look.words", said);
  Slide("look.size", 0.2f, 40, &Plain,
        Tell<float, float>("UpdateTextSize", [words] { return words() ? words()->LetterSize() : 8; }, std::identity()));
  Paint("look.colour", Tell<std::string, Color>(
                           "UpdateTextColor", [words] { return words() ? words()->label->color() : Color{1, 1, 1}; },
                           [](Color now) { return QueltElementProps::Written(now) + "FF"; }));
}

void LookTab::AddDocument() {
  auto board = [this] { return object_ ? object_->node().Get<QueltPdfBoard>() : nullptr; };
  Box& row = CreatorUI::LabelledRow(*page_, "pdf.goTo", LabelWidth);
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
    said.SetText(count                               ? QueltPdfLibrary::Saying(page, count)
                 : board() && board()->Unavailable() ? QueltLoc::Get("pdf.unavailable")
                                                     : QueltLoc::Get("pdf.loading"));
    back.SetInteractable(page > 1 && count);
    next.SetInteractable(page < count);
  });
  Node& start = Slide("pdf.startPage", 1, 1, &Whole,
                      {[this] { return static_cast<float>(std::max(props_.page, 1)); },
                       [this](float page, bool paced) {
                         Change([&](Props& props) { props.page = Numbers::RoundToInt(page); }, paced);
                       }});
  Slider& pages = *start.Below<Slider>();
  OnFill([this, board, &pages] {
    const int most = std::max({1, board() ? board()->Count() : 0, props_.page});
    if (pages.max() != static_cast<float>(most)) pages.SetRange(1, static_cast<float>(most), true);
  });
  Choose("pdf.pagesFor", Audiences, OneOf(&Props::pagesFor, {"me", "room", "later"}));
  Choose("pdf.turners", {"pdf.turners.all", "pdf.turners.editors"}, OneOf(&Props::turners, {"all", "editors"}));
  AddGrowing();
}

}  // namespace Quelt::Creator
