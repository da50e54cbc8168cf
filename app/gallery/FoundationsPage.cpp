/*
 * Builds the page of the kit's basics: colour roles, text styles, icons, shapes and lines.
 * Foundations walks the tables at the top and makes a sample for each entry, with looks taken from
 * the current theme. The lines are the exception, as they are drawn in three dimensions: LineStage
 * puts them on a small stage with a camera of its own, draws that into a texture and shows the
 * texture on the page. Its OnCreate builds all this once, and OnFrame then moves just the camera.
 */
#include "app/gallery/Pages.h"
#include "app/gallery/Specimens.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltSprites.h"
#include "base/Numbers.h"
#include "engine/device/RenderTarget.h"
#include "engine/render/Camera.h"
#include "engine/render/LineRenderer.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI::Pages {

using Factory = QueltUIFactory;

namespace {

// The text is the label on the page and isn't derived from the role, so a new role has to be
// entered here to be shown.
constexpr std::pair<std::string_view, ColorRole> Colors[] = {{"Background", ColorRole::Background},
                                                             {"Surface", ColorRole::Surface},
                                                             {"SurfaceRaised", ColorRole::SurfaceRaised},
                                                             {"SurfaceSunken", ColorRole::SurfaceSunken},
                                                             {"Border", ColorRole::Border},
                                                             {"BorderStrong", ColorRole::BorderStrong},
                                                             {"Disabled", ColorRole::Disabled},
                                                             {"Overlay", ColorRole::Overlay},
                                                             {"TextPrimary", ColorRole::TextPrimary},
                                                             {"TextSecondary", ColorRole::TextSecondary},
                                                             {"TextMuted", ColorRole::TextMuted},
                                                             {"TextOnAccent", ColorRole::TextOnAccent},
                                                             {"Accent", ColorRole::Accent},
                                                             {"AccentHover", ColorRole::AccentHover},
                                                             {"AccentPressed", ColorRole::AccentPressed},
                                                             {"AccentSoft", ColorRole::AccentSoft},
                                                             {"Success", ColorRole::Success},
                                                             {"Warning", ColorRole::Warning},
                                                             {"Danger", ColorRole::Danger},
                                                             {"Info", ColorRole::Info}};

constexpr std::pair<std::string_view, TextRole> Texts[] = {{"Display", TextRole::Display},
                                                           {"Title", TextRole::Title},
                                                           {"Heading", TextRole::Heading},
                                                           {"Subheading", TextRole::Subheading},
                                                           {"BodyStrong", TextRole::BodyStrong},
                                                           {"Button", TextRole::Button},
                                                           {"Body", TextRole::Body},
                                                           {"Label", TextRole::Label},
                                                           {"BodySmall", TextRole::BodySmall},
                                                           {"Caption", TextRole::Caption},
                                                           {"Overline", TextRole::Overline}};

constexpr std::string_view Icons[] = {
    "home",       "search",    "add",   "edit",      "delete",       "share",  "download", "upload",  "folder",
    "image",      "movie",     "mic",   "volume_up", "groups",       "person", "settings", "info",    "lock",
    "visibility", "undo",      "redo",  "save",      "check_circle", "error",  "quiz",     "science", "lightbulb",
    "map",        "menu_book", "timer", "star",      "star_fill",    "flag"};

// Lines as they stand in spaces: they turn to whoever looks, so the eye goes around them.
struct LineStage final : Component {
  // Shared by the lines and the camera's mask: 1u << 22 sets bit 22 alone, so the eye draws this
  // layer and no other.
  static constexpr int Layer = 22;
  // Size in the layout: Foundations reserves it on the page, and the render target has twice as
  // many pixels each way, 1920 by 480.
  static constexpr Vector2 Size{960, 240};
  Ref<Camera> eye;
  // In degrees. With reduced motion it stays where it is, and from this start the lines are seen a
  // little from the side: 32 * sin(-20°) is about -11 degrees.
  float angle = -20;

  void OnCreate() override {
    Node& stage = node().AddChild("Stage");
    // Far below the origin, which together with the layer keeps the stage apart from other things
    // in the scene.
    stage.SetLocalPosition({0, -500, 0});
    eye = stage.AddChild("Eye").Add<Camera>([](Camera& camera) {
      camera.clear = Camera::Clear::Color;
      camera.background = QueltThemes::Current()->palette.surface;
      camera.layers = 1u << Layer;
      camera.fieldOfView = 24;
      // Fog and tone mapping would shift the palette's colours, which are to look as they do
      // elsewhere on the page.
      camera.drawsShadows = camera.drawsFog = camera.tone = false;
      camera.SetTarget(
          Make<RenderTarget>(static_cast<int>(Size.x * 2), static_cast<int>(Size.y * 2), TargetOptions{.samples = 4}));
    });
    const auto& colors = QueltThemes::Current()->palette;
    // One material serves all the lines; their colours come from the look instead.
    Own<Material> material = Material::Of("Sprites/Default");
    auto line = [&](const LineRenderer::Look& look, std::vector<Vector3> points) {
      Node& made = stage.AddChild("Line");
      // Without the layer the eye would not draw the line.
      made.layer = Layer;
      made.Add<LineRenderer>([&](LineRenderer& renderer) {
        renderer.SetMaterial(material);
        renderer.SetLook(look);
        renderer.SetPoints(std::move(points));
      });
    };
    // Thin and clear at the start, wide and in full accent at the end: width and colour both run
    // along the line.
    line({.startWidth = 0.02f,
          .endWidth = 0.16f,
          .startColor = colors.accent.WithAlpha(0),
          .endColor = colors.accent,
          .caps = 8,
          .inWorld = false},
         {{-2.9f, -0.45f, 0}, {-1.6f, 0.45f, 0}});
    // The middle points step back and forth in depth, between 0.3 and -0.3, so the corners shift
    // against each other as the eye moves.
    line({.startWidth = 0.1f,
          .endWidth = 0.1f,
          .startColor = colors.warning,
          .endColor = colors.danger,
          .corners = 8,
          .caps = 8,
          .inWorld = false},
         {{-1.1f, -0.4f, 0}, {-0.8f, 0.4f, 0.3f}, {-0.4f, -0.4f, -0.3f}, {0, 0.4f, 0.3f}, {0.3f, -0.4f, 0}});
    std::vector<Vector3> ring;
    // Six points 60 degrees apart on a circle of radius 0.5 around x = 1.3. The first is (1.8, 0,
    // 0), the second about (1.55, 0.43, 0); closed joins the last to the first, so that point
    // isn't repeated.
    for (int i = 0; i < 6; ++i)
      ring.push_back(Vector3{std::cos(static_cast<float>(i) * 60 * ToRadians),
                             std::sin(static_cast<float>(i) * 60 * ToRadians), 0} *
                         0.5f +
                     Right * 1.3f);
    line({.startWidth = 0.05f,
          .endWidth = 0.05f,
          .startColor = colors.success,
          .endColor = colors.success,
          .corners = 4,
          .closed = true,
          .inWorld = false},
         ring);
    // The one line that keeps its own facing, so its breadth appears to change as the eye goes
    // around.
    line({.startWidth = 0.1f,
          .endWidth = 0.1f,
          .startColor = colors.info,
          .endColor = colors.info,
          .inWorld = false,
          .facesViewer = false},
         {{2.2f, -0.4f, 0}, {2.2f, 0.4f, 0}, {2.9f, 0.4f, 0}});
    node()
        .Add<TextureImage>([&](TextureImage& image) { image.pointerTarget = false; })
        .SetTexture(Own<Texture>(eye->target()));
  }
  void OnFrame() override {
    // At 12 degrees a second, a full swing to both sides takes 30 seconds.
    if (!QueltMotion::Reduced()) angle += 12 * Clock::RealDelta();
    Quaternion turn = Quaternion::Euler({8, 32 * std::sin(angle * ToRadians), 0});
    // The same turn sets place and direction: 4.2 units back along its own view, so the eye looks
    // at the middle of the stage from any angle.
    eye->node().SetLocalPose(turn * (Forward * -4.2f), turn, One);
  }
};

GridLayout& Grid(Node& parent, Vector2 cell, Vector2 spacing) {
  Node& grid = Factory::Rect(parent, "Grid");
  return grid.Add<GridLayout>().SetCell(cell).SetSpacing(spacing);
}

}  // namespace

void Foundations(Node& sheet) {
  Node& colors = Grid(Specimens::Section(sheet, "colours"), {132, 82}, {14, 14}).node();
  for (const auto& [name, role] : Colors) {
    Node& cell = Factory::Rect(colors, std::string(name));
    Factory::Column(cell, 6);
    Image& swatch = Factory::Panel(cell, "Swatch", role, 10);
    // Keeps a swatch visible when its colour is that of the ground beneath.
    Factory::Outline(swatch, "Edge", ColorRole::Border, 10);
    Factory::Size(swatch, -1, 56);
    Specimens::Literal(cell, name);
  }

  Node& texts = Specimens::Section(sheet, "type");
  const QueltTheme* theme = QueltThemes::Current();
  for (const auto& [name, role] : Texts) {
    Node& row = Specimens::Row(texts, 24);
    Label& sample = Factory::Text(row, std::string(name), role, "gallery.type.sample", "", Align::MiddleLeft);
    sample.SetWrap(false).SetOverflow(Overflow::Ellipsis);
    // No width of its own but a share of what is left, so a long sample ends in an ellipsis and
    // the name, size and font beside it stay whole.
    Factory::Size(sample, 0, -1, 1);
    auto style = theme->Resolve(role);
    Specimens::Literal(row, std::string(name) + "  " + Numbers::Format(style.size, "0.#") + "  " + style.font->name(),
                       TextRole::Caption, Align::MiddleRight);
  }

  Node& icons = Specimens::Section(sheet, "icons");
  Node& grid = Grid(icons, {48, 48}, {14, 8}).node();
  for (std::string_view icon : Icons) {
    Node& cell = Factory::Rect(grid, std::string(icon));
    Factory::Row(cell, 0, {}, Align::MiddleCenter);
    QueltIconSprites::Make(cell, "Icon", icon, 24, theme->palette.textSecondary);
  }
  Node& sizes = Specimens::Row(icons, 24);
  for (float size : {16.0f, 20.0f, 24.0f, 32.0f, 48.0f, 64.0f})
    QueltIconSprites::Make(sizes, "Icon", "view_in_ar", size, theme->palette.accent);

  Node& shapes = Specimens::Row(Specimens::Section(sheet, "shapes"), 32);
  // The image is returned so that the outlines below can be adjusted further.
  auto shape = [&](std::string_view name, const Own<Sprite>& sprite, Image::Mode mode, ColorRole role) -> Image& {
    Node& cell = Factory::Rect(shapes, std::string(name));
    Factory::Column(cell, 8, {}, Align::UpperCenter).SetExpand(false, false);
    Image& image = Factory::Panel(cell, "Shape", role, 0);
    image.SetSprite(sprite).SetMode(mode);
    Factory::Size(image, 96, 96);
    Specimens::Literal(cell, name, TextRole::Caption, Align::MiddleCenter);
    return image;
  };
  // Sliced stretches the middle and keeps the corners, so a radius of 6 stays 6 in a 96 by 96 box;
  // a circle has no middle to stretch and is scaled whole.
  constexpr auto Sliced = Image::Mode::Sliced, Whole = Image::Mode::Whole;
  shape("6", QueltSprites::Rounded(6), Sliced, ColorRole::SurfaceRaised);
  shape("10", QueltSprites::Rounded(10), Sliced, ColorRole::SurfaceRaised);
  shape("16", QueltSprites::Rounded(16), Sliced, ColorRole::SurfaceRaised);
  shape("10 / 1", QueltSprites::RoundedOutline(10, 1), Sliced, ColorRole::BorderStrong).SetFillsCenter(false);
  shape("16 / 2", QueltSprites::RoundedOutline(16, 2), Sliced, ColorRole::Accent).SetFillsCenter(false);
  shape("Circle", QueltSprites::Circle(64), Whole, ColorRole::Accent);
  shape("SoftCircle", QueltSprites::SoftCircle(64), Whole, ColorRole::Accent);

  Node& lines = Factory::Rect(Specimens::Row(Specimens::Section(sheet, "lines")), "Lines");
  Factory::Size(lines, LineStage::Size.x, LineStage::Size.y);
  lines.Add<LineStage>();
}

}  // namespace Quelt::UI::Pages
