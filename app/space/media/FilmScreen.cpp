/*
 * Puts a quad on the film's node and shows the film on it, dark and 16 to 9 until there is a
 * picture. OnFrame waits for the film's target, hands it to the material and has Fit shape the
 * node after it.
 */
#include "app/space/media/FilmScreen.h"

void FilmScreen::OnCreate() {
  film_ = Ref<FilmPlayer>(node().Get<FilmPlayer>());
  picture_ = node().Add<MeshRenderer>([](MeshRenderer& renderer) {
    renderer.SetMesh(Mesh::Quad());
    Own<Material> dark = Material::Of("Standard/Unlit");
    dark->SetColor(Color::Hex(0x11161C));
    dark->Set("_Cull", 0.0f);
    renderer.SetMaterial(dark);
    renderer.shadows = Shadows::Off;
  });
  Fit(16, 9);
}

void FilmScreen::OnFrame() {
  const Own<Texture>& target = film_->target;
  // Goes on only when the target is a new one, so the material and the scale aren't set again each
  // frame.
  if (!target || picture_->material()->picture() == target.Get()) return;
  picture_->material()->SetColor({1, 1, 1});
  picture_->material()->SetPicture(target);
  Fit(static_cast<float>(target->width()), static_cast<float>(target->height()));
}

std::optional<Readable::Words> FilmScreen::ToRead() const {
  if (!film_ || !film_->playing()) return std::nullopt;
  const auto corner = [&](float x, float y) { return node().world().Point({x, y, 0}); };
  return Words{{corner(-0.5f, -0.5f), corner(-0.5f, 0.5f), corner(0.5f, 0.5f), corner(0.5f, -0.5f)}};
}

void FilmScreen::Fit(float width, float height) {
  // A film of 1920 by 1080 becomes 2 by 1.125 metres, one of 1080 by 1920 becomes 1.125 by 2.
  float unit = Length / std::max(width, height);
  node().SetLocalScale({width * unit, height * unit, 1});
  if (below) below->SetLocalPosition({0, -0.5f * height * unit - Gap, 0});
}
