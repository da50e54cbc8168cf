/*
 * Photographs the panel for shaping objects and what its choices do to things in the studio.
 * Things are found by name, put into the edit session, and the session's selection decides what
 * the panel is about. The first picture goes through devices and languages with a new visitor for
 * each pair and joins the cut-out panels into strips. The second changes one studio step by step,
 * so its later pictures build on what the earlier steps left.
 */
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/inspector/HullOutline.h"
#include "app/making/inspector/QueltObjectParts.h"
#include "app/making/inspector/SkyChoice.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/FilmWindow.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/ThingNames.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

// Gives the first thing of that name which also has its object data, or null. The pointer is
// borrowed from the list of present things.
RuntimeMadeObject* Called(std::string_view name) {
  const auto found = std::ranges::find_if(*RuntimeMadeObject::All, [&](const RuntimeMadeObject* one) {
    return IsCalled(one->myName, name) && one->objectData;
  });
  return found == RuntimeMadeObject::All->end() ? nullptr : *found;
}

// Selecting is a toggle, so the old selection is dropped first; a thing still selected would
// otherwise be taken out again. Null entries are skipped. The run at the end gives the panel time
// to follow.
void Select(Visitor& mila, const std::vector<RuntimeMadeObject*>& things) {
  auto& session = QueltEditPresenter::Ensure().Session();
  session.Deselect();
  for (RuntimeMadeObject* thing : things) {
    if (thing) session.ToggleSelect(thing->node().Get<QueltEditTarget>(), Clock::RealTime());
  }
  mila.Run(0.7);
}

// The panel alone, cut out of the screen.
Pixels Panel() {
  const bool phone = DeviceManager::IsMobile();
  const Pixels whole = Frames::Picture();
  // On a phone the panel is at the right edge, otherwise at the left. A phone picture 1200 wide is
  // cut from column 580 on, a window of 1920 from 0 to 539. The minimum keeps the cut inside
  // narrower pictures, where left would fall below 0.
  const int width = std::min(whole.width, phone ? 620 : 540), left = phone ? whole.width - width : 0;
  Pixels part(width, whole.height);
  // Copies row by row, with four values per pixel, because the rows of the two pictures differ in
  // length.
  for (int y = 0; y < part.height; ++y) std::copy_n(whole.At(left, y), static_cast<size_t>(width) * 4, part.At(0, y));
  return part;
}

}  // namespace

// Every page of the object panel, in both languages, for one thing and for several, in a window and on a phone.
PICTURE("shaping") {
  for (const bool phone : {false, true}) {
    for (const char* language : {"en", "fr"}) {
      Visitor mila;
      Quelt::UI::QueltLoc::SetLanguage(language);
      const Vector2 size = phone ? Vector2{1200, 540} : Vector2{1920, 1080};
      Picture::SetSize(size);
      if (!mila.EnterStudio()) return;
      mila.Run(3);
      Picture::Edit(mila);
      mila.Run(1);
      RuntimeMadeObject *globe = Called("Globe"), *hills = Called("Hills in the morning"), *film = Called("Sunrise");
      const Task<Ref<Node>> copying = globe->CloneObjectAt({0, 1, 0});
      // Copying takes a while and needs the visitor to keep running; it gets up to 10 seconds
      // before the result is read.
      mila.Until([&] { return copying.Done(); }, 10);
      mila.Run(1);
      RuntimeMadeObject* other = copying.Result() ? copying.Result()->Get<RuntimeMadeObject>() : globe;
      QueltObjectParts::Props(*other, [](QueltElementProps& props) { props.reach = 8; });
      const std::vector<RuntimeMadeObject*> several{hills, other, globe};
      struct Page {
        const char* id;
        std::vector<RuntimeMadeObject*> things;
      };
      std::vector<Pixels> pictures;
      // The same page comes up for different things, since what it offers depends on the
      // selection: one model, a picture, a film, or three things at once.
      for (const Page& page : {Page{"place", {globe}}, Page{"physics", {globe}}, Page{"collider", {globe}},
                               Page{"look", {globe}}, Page{"look", {hills}}, Page{"look", {film}},
                               Page{"place", several}, Page{"collider", several}, Page{"look", several}}) {
        // Select first, then open the page, so that the page is opened for the new selection.
        Select(mila, page.things);
        QueltInspectorTabs::Open(page.id);
        mila.Run(0.5);
        pictures.push_back(Panel());
      }
      for (const char* part : {"body", "pickup", "locked"}) {
        Select(mila, {globe});
        const ObjectRole& role = *QueltObjectRoles::Find(part);
        // Made only where the globe lacks it, so a role it already has is left alone. The roles
        // add up: by the last round the globe has all three.
        if (!QueltObjectRoles::Has(role, *globe)) QueltObjectRoles::Make(role, *globe);
        mila.Run(1);
        QueltInspectorTabs::Open(part);
        mila.Run(0.5);
        pictures.push_back(Panel());
      }
      // Nine pages and three roles make 12 pictures per strip. The four rounds give
      // shaping-en.png, shaping-fr.png, shaping-en-phone.png and shaping-fr-phone.png.
      Picture::SaveStrip(std::string("shaping-") + language + (phone ? "-phone" : "") + ".png", pictures, 6);
      mila.GoHome();
    }
  }
}

// Things clad in what grounds are made of, a panorama, another sky, and a film over the whole screen.
PICTURE("surfaces") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio()) return;
  mila.Run(2);
  Picture::Edit(mila);
  float place = -2.4f;
  for (const auto& [tile, ground] : {std::pair("Sphere", "marble"),
                                     {"Cube", "pavers"},
                                     {"Armchair", "grass"},
                                     {"Cube", "water"},
                                     {"Sofa", "concrete"}}) {
    // The copy serves to tell whether the tile added anything. If the count is unchanged, the last
    // thing in the list is an older one, and the round ends before it is moved or clad.
    const std::vector<RuntimeMadeObject*> before = *RuntimeMadeObject::All;
    mila.AddThing(tile, Screen::Size() * Vector2{0.55f, 0.4f});
    RuntimeMadeObject& made = *RuntimeMadeObject::All->back();
    if (RuntimeMadeObject::All->size() == before.size()) continue;
    // The place moves on only when a thing was really added, so a tile that fails leaves no gap.
    // The first thing stands at x = -1.2, the next at 0, and a fifth at 3.6.
    made.node().Get<QueltEditTarget>()->MoveTo({{place += 1.2f, 0.5f, -1}, {}, made.node().localScale() * 0.7f});
    QueltObjectParts::Props(made, [&](QueltElementProps& props) {
      props.surfaced = true;
      props.surface = ground;
      props.gloss = 0.4f;
    });
  }
  // Otherwise the marks of a selection could show in the picture.
  QueltEditPresenter::Ensure().Session().Deselect();
  mila.Run(2);
  Picture::Save(mila.stage, "surfaces-clad");
  RuntimeMadeObject* hills = Called("Hills in the morning");
  SkyChoice::Show({hills}, "sphere");
  hills->node().Get<QueltEditTarget>()->MoveTo({{0.4f, 1.4f, 0.6f}, {}, hills->node().localScale()});
  // Focus works on the selection, so the hills are selected after they were moved and before the
  // view is sent to them.
  Select(mila, {hills});
  QueltEditPresenter::Ensure().Session().Focus();
  mila.Run(1.5);
  Picture::Save(mila.stage, "surfaces-panorama");
  SkyChoice::Show({hills}, "sky");
  // Editing ends before the player is placed, so that the sky is seen from where the player stands
  // and not through the maker's view.
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  PlayerMovement::Stand({0, 1, 14}, 30);
  mila.Run(2);
  Picture::Save(mila.stage, "surfaces-sky");
  RuntimeMadeObject* film = Called("Sunrise");
  // The film gets three seconds of playing before it is grown over the screen.
  film->SetMediaPlaying(true);
  mila.Run(3);
  film->node().Get<QueltVideoGrow>()->Grow();
  mila.Run(1);
  Picture::Save(mila.stage, "surfaces-film");
}
