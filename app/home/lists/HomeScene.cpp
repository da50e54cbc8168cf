/*
 * Builds the node tree of the home screen from the back to the front: a camera, a canvas, the
 * panels under "Menus", then the top bar with the profile menu. The panels come first because the
 * row of tabs in each one needs the complete list of them. Once tabs and bar stand, HomeBuilt is
 * called with both, and the panels' questions move to the root behind the bar in child order.
 * Last, the switcher gets the groups of the panels, and the spaces are made active.
 */
#include "app/home/lists/HomeScene.h"

#include "app/home/lists/AlertManager.h"
#include "app/home/lists/HomePanels.h"
#include "app/home/lists/HomeParts.h"
#include "app/home/lists/HomeUIDisabler.h"
#include "app/home/lists/QueltHomeFit.h"
#include "app/home/lists/QueltPanelTabs.h"
#include "app/home/lists/QueltProfileMenu.h"
#include "app/home/lists/QueltSpaceManager.h"
#include "app/home/lists/spaces/QueltPresenceCount.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/home/start/LoginManager.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/notices/ToastPlace.h"
#include "app/interface/screen/QueltFairSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/widgets/QueltBrand.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/interface/widgets/QueltTopBar.h"
#include "app/network/RoomManager.h"
#include "app/network/UnsavedWork.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/render/Camera.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// The answer of MayGo may take a while, so this is a task. Without a yes nothing happens and the
// person stays signed in.
Task<> SignOut() {
  if (co_await UnsavedWork::MayGo()) LogoutManager::SignOut();
}

Node& BuildCanvas(Scene& scene) {
  Node& eye = scene.Add("Camera");
  eye.tag = "MainCamera";
  eye.Add<Camera>([](Camera& camera) {
    camera.clear = Camera::Clear::Color;
    camera.background = QueltThemes::Current()->palette.background;
    camera.layers = 0;  // there is nothing but the interface
  });
  Node& root = scene.Add("Home");
  // Sizes and positions below count in units of a 1920 by 1080 page, not in pixels of the screen.
  Canvas& canvas = root.Add<Canvas>([](Canvas& made) { made.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  root.Add<PointerTester>();
  QueltUiScale::Adopt(&canvas);
  root.Add<QueltFairSize>();
  constexpr float ThreeCards = 1400;  // side by side, or two beside the details
  QueltPhoneSize::On(canvas, {ThreeCards, 0});
  // The first child of the root, so that whatever is added later is drawn over it.
  Factory::Stretch(Factory::Panel(root, "Ground", ColorRole::Background, 0).box());
  return root;
}

// Each panel has this row in the same place, with its own tab marked.
void BuildTabs(Node& panel, const std::vector<std::pair<Node*, std::string_view>>& panels) {
  Box& row = Factory::Rect(panel, "Tabs");
  // Moves the row before the children that the panel already has, since the tabs are built after
  // the panel's own content.
  row.node().SetIndex(0);
  // Measured from the top left corner of the panel: the row starts 32 below the edge and, being 44
  // high, ends at 76.
  row.SetAnchors({0, 1}).SetPivot({0, 1}).SetSize({600, 44}).SetAnchoredPosition({176, -32});
  Factory::Row(row, 8);
  row.node().Add<QueltPanelTabs>([&](QueltPanelTabs& tabs) {
    tabs.owner = panel;
    for (auto [shown, key] : panels) {
      // Every panel gets its own button for every panel, so two panels make four buttons, two in
      // each row. A button carries the name of the panel that it shows.
      QueltButton& tab = Factory::Button(row, shown->name, key, ButtonVariant::Ghost);
      QueltButtonGround::Set(tab, QueltButtonGround::Kind::Tab);
      tabs.entries.push_back({tab, *shown});
    }
  });
}

// The picture of who is signed in, or their initials.
struct Portrait {
  Image& picture;
  Node& fallback;
  Label& initials;
};
// The picture is added after the fallback and therefore covers it. The mask on the disc cuts both
// to its shape.
Portrait BuildPortrait(Node& disc) {
  disc.Add<ShapeMask>();
  Box& fallback = Factory::Rect(disc, "Fallback");
  Factory::Stretch(fallback);
  Label& initials = Factory::Text(fallback, "Initials", TextRole::Label, "", "", Align::MiddleCenter);
  initials.node().Get<QueltThemedText>()->SetColor(ColorRole::TextPrimary);
  initials.SetWrap(false);
  Factory::Stretch(initials.box());
  Box& picture = Factory::Rect(disc, "Picture");
  Factory::Stretch(picture);
  // Presses must reach the button on the disc below, so the picture doesn't catch them.
  Image& image = picture.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  return {image, fallback, initials};
}

QueltButton& MenuRow(Node& panel, std::string name, std::string_view key, char32_t glyph) {
  QueltButton& row = Factory::Button(panel, std::move(name), key, ButtonVariant::Ghost, ControlSize::Medium, glyph);
  // Relies on the RowLayout that Factory::Button puts on its node; without one this would follow a
  // null pointer.
  row.node().Get<RowLayout>()->SetAlign(Align::MiddleLeft);
  Factory::FillWidth(row);
  return row;
}

// Builds the round button in the bar and the menu that it opens. The menu hangs under the root,
// not in the bar, so the bar's layout doesn't place it. `place` is the index that the disc takes
// among the children of the bar.
void BuildProfile(Node& root, Node& bar, int place) {
  constexpr float Size = 44;
  // A radius of half the size, 22 of 44, turns the square into a circle.
  Image& disc = Factory::Panel(bar, "Profile", ColorRole::SurfaceRaised, Size / 2);
  disc.node().SetIndex(place);
  Factory::Size(disc, Size, Size);
  Image& face = Factory::Panel(disc, "Face", ColorRole::Background, Size / 2);
  face.node().Add<QueltPaper>();  // as the wall behind every portrait
  face.node().Get<QueltThemedImage>()->Apply();
  for (Image* round : {&disc, &face}) round->SetSprite(QueltSprites::Circle(128));  // phones have it larger
  face.pointerTarget = false;
  Factory::Stretch(face.box());
  Portrait portrait = BuildPortrait(face);
  Button& trigger = disc.node().Add<Button>([&](Button& button) {
    button.target = disc;
    button.tinted = false;
    button.opens = true;
  });
  QueltTooltipTarget::Explain(&trigger, "home.profile.tip");

  Image& panel = Factory::Panel(root, "ProfilePanel", ColorRole::SurfaceRaised, 16);
  // Hangs from the top right corner of the page, 56 in from the side and 88 down. Only the width
  // of 312 lasts: the fitter below replaces the height of 200 with what the rows need.
  panel.box().SetAnchors({1, 1}).SetPivot({1, 1}).SetSize({312, 200}).SetAnchoredPosition({-56, -88});
  // Ignored by the layout, or the column would stack the outline as if it were a row.
  Factory::Size(Factory::Outline(panel, "Edge", ColorRole::BorderStrong, 16)).SetIgnored(true);
  Factory::Column(panel, 4, {8, 8, 16, 8});
  panel.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  Box& who = Factory::Rect(panel, "Who");
  Factory::Row(who, 12, {18, 10, 0, 8});
  Label& name = Factory::Text(who, "Name", TextRole::BodyStrong, "", "", Align::MiddleLeft);
  // A long name stays on one line and ends in an ellipsis, so it can't make the panel higher.
  name.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(name, -1, 28, 1);
  Factory::Divider(panel);
  MenuRow(panel, "Avatar", "home.menu.avatar", 0xF19E);
  // A click can't wait for the answer about unsaved work, so the task is let go and finishes by
  // itself.
  MenuRow(panel, "SignOut", "home.signOut", 0xE9BA).clicked.Listen(Action<>([] { SignOut().Forget(); }));
  MenuRow(panel, "Quit", "home.quit", 0xF8C7).node().Add<QueltQuitAction>();
  panel.node().SetActive(false);

  auto& profile = disc.node().Add<QueltProfileMenu>([&](QueltProfileMenu& menu) {
    menu.trigger = trigger;
    menu.panel = panel.box();
    menu.nameLabel = name;
    menu.avatar = portrait.picture;
    menu.avatarFallback = portrait.fallback;
    menu.avatarInitials = portrait.initials;
    menu.initialsFont = QueltThemes::Current()->typography.semiBold;
  });
  // Needs the address of the menu component, so it comes after that was added.
  panel.node().Add<QueltHoldsFocus>().escape = {&profile, &QueltProfileMenu::Close};
}

Node& BuildTopBar(Node& root) {
  QueltBrand::Build(root);
  QueltTopBar::Built bar = QueltTopBar::Build(root);
  bar.quit.clicked.Listen(Action<>(&QueltTopBar::Leave));
  QueltPresenceCount::Build(bar.bar).node().SetIndex(0);
  // The index is read after the presence count went to the front, which moves the divider along.
  // If that puts it at 3, the disc takes 3 and the divider goes to 4, so the disc stands right
  // before it.
  BuildProfile(root, bar.bar, bar.bar.node().Child("Divider")->index());
  return bar.bar;
}

}  // namespace

void BuildHomeScene(Scene& scene) {
  Node& root = BuildCanvas(scene);
  ToastPlace::Page = Ref<Node>(root);
  Box& menus = Factory::Rect(root, "Menus");
  // Covers the whole root. The questions that move from here to the root keep their local
  // placement, so they stay where they were on the screen.
  Factory::Stretch(menus);
  // One group over all the panels. The top bar is a child of the root and isn't covered by it.
  Group& all = menus.node().Add<Group>();
  TPSLoader& spaces = BuildSpacesPanel(menus);
  QueltSpaceManager& worlds = BuildWorldsPanel(menus);
  BuildShelf(spaces, worlds);
  // Spaces and worlds must stay the first two entries: the switcher below takes everything from
  // index 2 on as the other panels.
  std::vector<std::pair<Node*, std::string_view>> panels{{&spaces.node(), "home.tab.spaces"},
                                                         {&worlds.node(), "home.tab.worlds"}};
  for (const HomePanel& more : *MoreHomePanels) panels.emplace_back(&more.build(menus), more.tabKey);
  // A second pass, because each row lists all panels. Built within the loop above, the earlier
  // rows would lack the later tabs.
  for (auto [panel, key] : panels) BuildTabs(*panel, panels);
  Node& bar = BuildTopBar(root);
  HomeBuilt.Get()(menus, bar);
  bar.Add<QueltHomeFit>([&](QueltHomeFit& fit) {
    // Finds the row by the name that BuildTabs gives it, so the two names must change together.
    for (const auto& [panel, key] : panels) fit.tabs.emplace_back(panel->Child("Tabs")->Get<Box>());
  });
  // The panels' questions lie over the top bar as well.
  for (const auto& question : {spaces.passwordPopUp, worlds.confirmDownloadMenu, worlds.downloadMenu})
    question->SetParent(&root, Keep::Local);
  menus.node().Add<HomeUIDisabler>([&](HomeUIDisabler& switcher) {
    Ref<Group> own = spaces.node().Get<Group>();
    // Indexed by HomeUIDisabler::Menu: learning and training mode both show the panel of the
    // spaces, and QueltSpace shows the worlds.
    switcher.cgl = {own, own, worlds.node().Get<Group>()};
    for (size_t i = 2; i < panels.size(); ++i) switcher.others.emplace_back(panels[i].first->Get<Group>());
    switcher.AllUis = all;
    switcher.learningModetpsloader = switcher.trainingModetpsloader = spaces;
  });
  scene.Add("Alerts").Add<AlertManager>();
  scene.Add("RoomManager").Add<RoomManager>();
  // Comes last, so that the bar, the switcher and the managers exist by then.
  spaces.node().SetActive(true);
}
