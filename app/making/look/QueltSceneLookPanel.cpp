/*
 * Builds the two panels that edit a scene's look, the ground and the atmosphere, on a common base.
 * Build lays out the tabs and a scrolling page, and BuildPage adds rows whose fills read the
 * current look. Edits reach the look through QueltSceneLook::Edit; its Changed event marks the
 * panel stale, and OnFrame then fills it again. Controls that already show their new value go
 * through Change instead, which sets filling_ and so avoids that refill. While a picture serves as
 * the sky, the sky settings are read from it and written to it, not to the look.
 */
#include "app/making/look/QueltSceneLookPanel.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/interface/widgets/QueltColourPicker.h"
#include "app/making/inspector/PacedChanges.h"
#include "app/making/inspector/SkyChoice.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/looks/SceneLookPresets.h"
#include "app/space/surroundings/DayNightManager.h"
#include "app/space/surroundings/QueltGround.h"
#include "app/space/surroundings/QueltSceneLook.h"
#include "app/space/surroundings/QueltSurround.h"
#include "base/Numbers.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/Slider.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltTheme;

namespace {

// Asked for at each use, so that a fill sees the look of that moment and not the one from when the
// page was built.
const SceneLookBlock& Now() { return QueltSceneLook::Current(); }
const GroundPreset& Ground() { return SceneLookPresets::Ground(Now().ground); }

// Alpha is set to 1 first, so two colours that differ only in transparency give the same text. The
// comparison in Colour relies on that.
std::string Written(const Color& colour) { return QueltElementProps::Written(colour.WithAlpha(1)); }

}  // namespace

// ---- what both have

void QueltSceneLookPanel::Build(Node& card) {
  // Its tabs say which of the two is open.
  UI::LocalizedText::Say(card.Child("Head")->Below<Label>(), "look.title");
  // A tab does not swap pages within this panel: the other tab opens the other tool, and this
  // panel's own does nothing. Each fill therefore marks its own tab again, whichever was pressed
  // last.
  const int own = IsGround() ? 0 : 1;
  const auto tabs = CreatorUI::Tabs(card, "Tabs", {"look.ground", "look.atmosphere"}, own, Action<int>([own](int tab) {
                                      if (tab != own) QueltEditRail::OpenTool(tab ? "atmosphere" : "ground");
                                    }),
                                    {"landscape", "wb_twilight"});
  OnFill([tabs, own] {  // when one comes back
    for (int i = 0; i < std::ssize(tabs); ++i) tabs[static_cast<size_t>(i)]->SetSelected(i == own);
  });
  CreatorUI::List body = CreatorUI::Scroll(card, "Body");
  view_ = body.view.node();
  page_ = body.content;
  body.content.node().Get<ColumnLayout>()->SetSpacing(6);
  BuildPage(body.content);
  // While Change runs, filling_ is set and its own announcement asks for no refill, which would
  // disturb a slider being dragged. Any other edit, by Take for instance, does ask for one.
  QueltSceneLook::Changed->Listen(Action<>(this, [this] { stale_ = !filling_; }));
}

void QueltSceneLookPanel::OnFrame() {
  CreatorPanel::OnFrame();
  if (!IsOpen()) {
    // Nothing is filled while closed. The flag stays up, so the first frame after opening brings
    // every row up to date.
    stale_ = true;
    return;
  }
  const QueltSurround* sky = QueltSurround::Sky();
  // The settings of a sky picture are found out by comparing them frame by frame. That rests while
  // a control is in use or a change still waits to be sent, because the props may then lag behind
  // the slider and a refill would pull it back.
  if (sky && sky->element() && !CreatorUI::InUse(*view_) && !PacedChanges::Waits(*sky->element())) {
    const QueltElementProps& props = sky->Props();
    const std::tuple look(props.exposure, props.turn, props.blur, Written(props.Tint()));
    // The new values are stored as they are compared, so one change raises the flag once.
    if (std::exchange(skyLook_, look) != look) stale_ = true;
  }
  // The exchange stands first so that the flag is lowered whatever the other tests say. If the sky
  // was destroyed, sky_ is empty and equals the null pointer; only hasSky_ still tells that there
  // was one.
  if (std::exchange(stale_, false) || !(sky_ == sky) || hasSky_ != (sky != nullptr)) Fill();
}

void QueltSceneLookPanel::Fill() {
  // Setting a control may call its listener. With this flag up, Bar and Change ignore such calls,
  // so that a fill never writes back what it has just read.
  filling_ = true;
  sky_ = Ref<QueltSurround>(QueltSurround::Sky());
  hasSky_ = static_cast<bool>(sky_);
  for (const auto& fill : *fills_) fill();
  filling_ = false;
  // The fills may have shown or hidden parts, so the layout is worked out again before FitList
  // fits the view to the page.
  Layout::Rebuild(*page_);
  FitList(*view_, *page_);
}

template <class F>
void QueltSceneLookPanel::Change(F change) {
  // Does two things at once: it gives up if a fill or another change is under way, and otherwise
  // raises the flag for the length of this edit.
  if (std::exchange(filling_, true)) return;
  QueltSceneLook::Edit(change);
  filling_ = false;
}

Slider& QueltSceneLookPanel::Bar(Node& page, std::string_view key, float from, float to, Say say,
                                 std::function<float()> read, Action<float> write, std::string_view tipKey) {
  // The bar starts at its lower end; the true value comes with the first fill.
  Slider& bar = CreatorUI::SliderRow(page, key, from, to, from, std::move(say),
                                     {this,
                                      [this, write](float value) {
                                        // Tested here as well as in Change, since a write to a sky
                                        // picture does not go through Change.
                                        if (!filling_) write(value);
                                      }},
                                     110, tipKey);
  OnFill([&bar, read = std::move(read)] {
    // A bar under the finger keeps its place, even if a fill comes in the middle of the drag.
    if (bar.held()) return;
    // Set without telling the listeners, so the number beside the bar has to be renewed by the
    // next call.
    bar.SetQuietly(read());
    CreatorUI::SayValue(bar);
  });
  return bar;
}

// The pointer to a member lets one function serve every switch of the look. The hint's key is
// derived: "look.ground.shown" gives "look.ground.shown.hint".
void QueltSceneLookPanel::Tick(Node& page, std::string_view key, bool Look::* value) {
  Toggle& toggle =
      CreatorUI::SwitchRow(page, key, std::string(key) + ".hint", true,
                           {this, [this, value](bool on) { Change([&](Look& look) { look.*value = on; }); }});
  OnFill([&toggle, value] { toggle.SetQuietly(Now().*value); });
}

void QueltSceneLookPanel::Colour(Node& page, std::string_view key, std::function<std::string()> read,
                                 Action<const std::string&> write) {
  Box& row = CreatorUI::LabelledRow(page, key, 110);
  Image& swatch = Factory::Panel(row, "Swatch", ColorRole::SurfaceSunken, 6);
  // The swatch shows the chosen colour, so the theme must not go on colouring it.
  swatch.node().Get<UI::QueltThemedImage>()->SetEnabled(false);
  Factory::Size(swatch, -1, 26, 1);
  ::Label& code = CreatorUI::Words(row, "", TextRole::Caption);
  code.SetWrap(false).SetAlign(AlignX::Right, AlignY::Middle);
  Factory::Size(code, -1, 22, 0).SetMinWidth(60);
  swatch.node()
      .Add<::Button>([&](::Button& made) {
        made.target = swatch;
        made.tinted = false;
      })
      .clicked.Listen(Action<>(&swatch, [&swatch, &code, write] {
        UI::QueltColourPicker::Open(swatch.color(), &swatch.box(),
                                    Action<Color>(&swatch, [&swatch, &code, write](Color now) {
                                      if (Written(now) == Written(swatch.color())) return;  // only opened
                                      // Swatch and text are set by hand, because a write through
                                      // Change brings no refill that would do it. The swatch's
                                      // colour is also what the next comparison starts from.
                                      swatch.SetColor(now.WithAlpha(1));
                                      code.SetText(Written(now));
                                      write(Written(now));
                                    }));
      }));
  OnFill([&swatch, &code, read = std::move(read)] {
    const auto colour = QueltTheme::TryHex(read());
    // A text that is no colour leaves the swatch and the code as they were.
    if (!colour) return;
    swatch.SetColor(colour->WithAlpha(1));
    code.SetText(Written(*colour));
  });
}

// The condition is asked at each fill, not in each frame. Whatever it depends on has to make the
// panel stale, or the part shows or hides only at some later fill.
void QueltSceneLookPanel::ShownWhile(Node& part, std::function<bool()> shown) {
  OnFill([&part, shown = std::move(shown)] { part.SetActive(shown()); });
}

std::string QueltSceneLookPanel::Metres(float value) {
  // From 10 upwards whole metres are enough: 12.4 reads as 12 m. Below that, one decimal stays.
  return (value >= 10 ? Numbers::Format(std::nearbyint(value)) : Plain(value)) + " m";
}
std::string QueltSceneLookPanel::Percent(float value) { return UI::QueltNumbers::Percent(value); }
std::string QueltSceneLookPanel::Plain(float value) { return UI::QueltNumbers::Say(value, "0.0"); }
std::string QueltSceneLookPanel::Degrees(float value) { return Numbers::Format(std::nearbyint(value)) + "°"; }
float QueltSceneLookPanel::Round(float degrees) { return PositiveDegrees(degrees); }

// ---- the ground

// A chosen ground brings its own looks.
void QueltGroundPanel::Take(const std::string& preset) {
  // Uses Edit and not Change, because the sliders have to be filled again with what the new ground
  // brings. Direction, reflection, size and the switches are left as they were.
  QueltSceneLook::Edit([&](SceneLookBlock& look) {
    look.ground = preset;
    look.picture = "";
    look.tint = "#FFFFFF";
    // Negative means unset: for all but metal, the fills in BuildPage then show the preset's value
    // or, for ripple, 1.
    look.flow = look.ripple = look.tile = look.tileY = look.gloss = look.metal = -1;
  });
}

void QueltGroundPanel::PickPicture() {
  CreatorMediaPicker::Pick("IMG", {this, [](const std::string& link, const std::string&) {
                                     // The refill that follows this Edit is what brings up the
                                     // button for clearing the picture.
                                     QueltSceneLook::Edit([&](SceneLookBlock& look) { look.picture = link; });
                                   }});
}

void QueltGroundPanel::BuildPage(Node& page) {
  const auto open = [] { return QueltSceneLook::HasOpenWorld(); };
  ShownWhile(CreatorUI::Hint(page, "look.ground.none").node(), [open] { return !open(); });
  // All the controls stand in one column, so a single condition hides them together and the hint
  // takes their place.
  Node& controls = CreatorUI::Column(page, "Controls", 6).node();
  Factory::FillWidth(controls);
  ShownWhile(controls, open);

  CreatorUI::Overline(controls, "look.ground.surface");
  std::vector<QueltLookGallery::Entry> entries;
  for (const GroundPreset& ground : SceneLookPresets::Grounds())
    entries.push_back({ground.id, ground.labelKey, "SceneLook/Thumb/ground_" + ground.id});
  QueltLookGallery& gallery = QueltLookGallery::Build(controls, entries, {}, Action<const std::string&>(&Take));
  // Marks the preset that was found rather than the name in the look, so the marked tile is the
  // one whose values the sliders fall back to.
  OnFill([&gallery] { gallery.Choose(Ground().id); });

  Box& row = CreatorUI::Row(controls, "Picture", 8, 42);
  row.node().Get<RowLayout>()->SetExpand(true, false);
  Factory::FillWidth(CreatorUI::Button(row, "look.ground.picture", ButtonVariant::Secondary, "image",
                                       {this, &QueltGroundPanel::PickPicture}, ControlSize::Medium,
                                       "look.ground.picture.tip"));
  QueltButton& clear =
      CreatorUI::Button(row, "look.ground.pictureClear", ButtonVariant::Ghost, "close",
                        Action<>([] { QueltSceneLook::Edit([](SceneLookBlock& look) { look.picture = ""; }); }));
  Factory::FillWidth(clear);
  ShownWhile(clear.node(), [] { return !Now().picture.empty(); });
  Colour(controls, "look.tint", [] { return Now().tint; },
         {this, [this](const std::string& tint) { Change([&](Look& look) { look.tint = tint; }); }});

  // Writing needs only the field, but reading is passed in separately, since an unset field is
  // shown with the value of the preset.
  const auto bar = [this](Node& on, std::string_view key, float from, float to, Say say, float Look::* value,
                          std::function<float()> read, std::string_view tip = {}) -> Slider& {
    return Bar(on, key, from, to, std::move(say), std::move(read),
               {this, [this, value](float now) { Change([&](Look& look) { look.*value = now; }); }}, tip);
  };
  const auto tile = [] { return Now().tile > 0 ? Now().tile : Ground().tileMetres; };
  Slider& across = bar(controls, "look.ground.tileX", 0.25f, 30, &Metres, &Look::tile, tile, "look.ground.tile.tip");
  Slider& along = bar(
      controls, "look.ground.tileY", 0.25f, 30, &Metres, &Look::tileY,
      [tile] { return Now().tileY > 0 ? Now().tileY : tile(); }, "look.ground.tile.tip");
  // Tiles stay square until they get a length of their own.
  across.changed.Listen(Action<float>(&along, [&along, tile](float) {
    // A width changed through Change brings no refill, so the length bar is moved from here. Once
    // it has a value of its own it stays where it is.
    if (Now().tileY > 0) return;
    // tile() reads the look, so the new width must already be written; Bar hooked up that write
    // before this listener was added. At 2 m across, this bar moves to 2 m too.
    along.SetQuietly(tile());
    CreatorUI::SayValue(along);
  }));

  Node& water = CreatorUI::Column(controls, "Water", 6).node();
  Factory::FillWidth(water);
  ShownWhile(water, [] { return Ground().Moves(); });
  CreatorUI::Overline(water, "look.water");
  Tick(water, "look.water.animate", &Look::flowOn);
  // A speed of 0 is a choice, water that stands still; only a negative one shows the preset's
  // speed.
  bar(
      water, "look.water.speed", 0, 3, [](float value) { return UI::QueltNumbers::Say(value, "0.00") + " m/s"; },
      &Look::flow, [] { return Now().flow >= 0 ? Now().flow : Ground().FlowMetres(); });
  bar(water, "look.water.direction", 0, 360, &Degrees, &Look::flowDir, [] { return Round(Now().flowDir); });
  bar(water, "look.water.ripple", 0, 2, &Plain, &Look::ripple, [] { return Now().ripple >= 0 ? Now().ripple : 1; });

  bar(
      controls, "look.gloss", 0, 1, &Percent, &Look::gloss,
      [] { return Now().gloss >= 0 ? Now().gloss : Ground().gloss; }, "look.gloss.tip");
  // Presets are not asked for metal here: unset, at -1, simply shows as 0.
  bar(
      controls, "look.metal", 0, 1, &Percent, &Look::metal, [] { return std::max(Now().metal, 0.0f); },
      "look.metal.tip");
  bar(controls, "look.reflect", 0, 1, &Percent, &Look::reflect, [] { return Now().reflect; }, "look.reflect.tip");

  CreatorUI::Overline(controls, "look.ground.shape");
  // The size is kept in whole metres: dragging to 12.4 stores 12.
  Bar(
      controls, "look.ground.size", QueltGround::Smallest, QueltGround::Largest, &Metres, [] { return Now().size; },
      {this, [this](float size) { Change([&](Look& look) { look.size = std::nearbyint(size); }); }},
      "look.ground.size.tip");
  Tick(controls, "look.ground.shown", &Look::shown);
  Tick(controls, "look.ground.platform", &Look::platform);
}

// ---- the atmosphere

void QueltAtmospherePanel::Take(const std::string& preset) {
  // The picture has to go first. As long as it serves as the sky, the gallery marks no preset and
  // the sliders below would still write to the picture.
  SkyChoice::TakeDown();
  DayNightManager::SetDay();
  QueltSceneLook::Edit([&](SceneLookBlock& look) { look.sky = preset; });
}

void QueltAtmospherePanel::PickPicture() {
  // The picture is not stored in the look but placed in the scene as an image object whose props
  // say that it is a sky. OnFrame notices the new sky and fills the page.
  CreatorMediaPicker::Pick("IMG", {this, [](const std::string& link, const std::string& name) {
                                     ToolBoxBTN tile;
                                     tile.objtype = ToolBoxBTN::myimage;
                                     tile.name = name;
                                     tile.link = tile.imageLink = link;
                                     TileSpawner::SpawnGameObject(std::move(tile), {}, R"({"mode":"sky"})").Forget();
                                   }});
}

void QueltAtmospherePanel::BuildPage(Node& page) {
  const auto open = [] { return QueltSceneLook::HasOpenWorld(); };
  // A picture can be the sky without an open world, so the parts differ: the hint needs neither,
  // presets and air need the open world, and the sky's settings need one of the two.
  const auto picture = [] { return QueltSurround::Sky() != nullptr; };
  ShownWhile(CreatorUI::Hint(page, "look.sky.none").node(), [=] { return !open() && !picture(); });
  Node& presets = CreatorUI::Column(page, "Presets", 6).node();
  Factory::FillWidth(presets);
  ShownWhile(presets, open);
  CreatorUI::Overline(presets, "look.sky");
  std::vector<QueltLookGallery::Entry> entries;
  for (const SkyPreset& sky : SceneLookPresets::Skies())
    entries.push_back({sky.id, sky.labelKey, "SceneLook/Thumb/sky_" + sky.id});
  QueltLookGallery& gallery = QueltLookGallery::Build(presets, entries, {}, {this, &QueltAtmospherePanel::Take});
  // No preset has an empty key, so nothing is marked while a picture is up.
  OnFill([&gallery, picture] { gallery.Choose(picture() ? "" : SceneLookPresets::Sky(Now().sky).id); });

  // Gives back the row and not the button, so that hiding it leaves no empty row on the page.
  const auto button = [&](std::string name, std::string_view key, ButtonVariant variant, std::string_view icon,
                          const Action<>& press, std::string_view tip = {}) -> Node& {
    Box& row = CreatorUI::Row(page, std::move(name), 8, 42);
    row.node().Get<RowLayout>()->SetExpand(true, false);
    Factory::FillWidth(CreatorUI::Button(row, key, variant, icon, press, ControlSize::Medium, tip));
    return row.node();
  };
  button("Picture", "look.sky.picture", ButtonVariant::Secondary, "image", {this, &QueltAtmospherePanel::PickPicture},
         "look.sky.picture.tip");
  ShownWhile(button("Note", "look.sky.pictureRemove", ButtonVariant::Ghost, "delete", Action<>(&SkyChoice::TakeDown)),
             picture);

  // The settings of a picture, or of the look.
  const auto write = [this](auto toPicture, auto toLook) {
    // Looked up at every write, so the same sliders go on working when a picture comes or goes
    // while the page is open.
    QueltSurround* sky = QueltSurround::Sky();
    if (!sky || !sky->element()) return Change(toLook);
    // A copy is changed and sent as a whole, so the picture's other settings go along as they are.
    QueltElementProps props = sky->Props();
    toPicture(props);
    PacedChanges::Send(*sky->element(), props.Write(), true);
  };
  Node& sky = CreatorUI::Column(page, "Sky", 6).node();
  Factory::FillWidth(sky);
  ShownWhile(sky, [open, picture] { return open() || picture(); });
  CreatorUI::Overline(sky, "look.sky.settings");
  Colour(sky, "sky.tint",
         [] { return QueltSurround::Sky() ? Written(QueltSurround::Sky()->Props().Tint()) : Now().skyTint; },
         {this, [write](const std::string& tint) {
            write([&](QueltElementProps& props) { props.SetTint(QueltTheme::Hex(tint)); },
                  [&](Look& look) { look.skyTint = tint; });
          }});
  // The two pointers name the same setting in two types, the picture's props and the look. Reading
  // and writing both pick between them anew each time.
  const auto bar = [this, write](Node& on, std::string_view key, float to, Say say, float QueltElementProps::* own,
                                 float Look::* value) {
    Bar(on, key, 0, to, std::move(say),
        [own, value] {
          const float now = QueltSurround::Sky() ? QueltSurround::Sky()->Props().*own : Now().*value;
          // The slider starts at 0, so a turn of -90 is shown as 270. Both the picture's turn and
          // the look's pass through here.
          return value == &Look::skyTurn && now < 0 ? Round(now) : now;  // older scenes turn it both ways
        },
        {this, [write, own, value](float now) {
           write([&](QueltElementProps& props) { props.*own = now; }, [&](Look& look) { look.*value = now; });
         }});
  };
  // A further setting needs a field in both types, and a place in the comparison in OnFrame if
  // outside changes to a picture are to show up here.
  bar(sky, "sky.brightness", 4, &Plain, &QueltElementProps::exposure, &Look::skyBright);
  bar(sky, "sky.turn", 360, &Degrees, &QueltElementProps::turn, &Look::skyTurn);
  bar(sky, "sky.blur", 1, &Percent, &QueltElementProps::blur, &Look::skyBlur);

  Node& air = CreatorUI::Column(page, "Air", 6).node();
  Factory::FillWidth(air);
  ShownWhile(air, open);
  CreatorUI::Overline(air, "look.sun");
  // These belong to the look even while a picture is the sky, so they use Change and not write.
  // They are shown as stored, with no preset to fall back on.
  const auto plain = [this, &air](std::string_view key, float to, float Look::* value, std::string_view tip = {}) {
    Bar(
        air, key, 0, to, &Plain, [value] { return Now().*value; },
        {this, [this, value](float now) { Change([&](Look& look) { look.*value = now; }); }}, tip);
  };
  plain("look.sun.strength", 2, &Look::sun);
  plain("look.haze", 3, &Look::haze, "look.haze.tip");
  plain("look.ambient", 3, &Look::ambient, "look.ambient.tip");
}

}  // namespace Quelt::Creator
