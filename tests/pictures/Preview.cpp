/*
 * Opens the preview window on one thing after another, shoots it and closes it again, first as on
 * a desktop, then as on a phone in French. The things come from three places: the media already in
 * the studio, a model put into the cache by hand, and items made up on the spot. They all pass
 * through show, which gives them the same action, so that the window has its button to draw.
 */
#include "app/files/downloads/CacheSystem.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/library/preview/QueltModelPreview.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/data/Assets.h"
#include "base/data/Files.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using Kind = QueltPreviewRequest::Kind;

// The window that shows one thing large, with each kind of thing in it.
PICTURE("preview") {
  for (bool phone : {false, true}) {
    Visitor mila;
    Picture::OnDevice(phone);
    if (!mila.EnterStudio()) return;
    if (phone) Quelt::UI::QueltLoc::SetLanguage("fr");
    auto show = [&](const std::string& name, QueltPreviewRequest item, double seconds = 2.5) {
      item.act = Action<>([] {});
      item.actKey = "assets.menu.addToShelf";
      QueltModelPreview::Open(item);
      // The condition is never true, so this lets the full time pass while the window loads.
      mila.Until([] { return false; }, seconds);
      Picture::Shoot("preview-" + name + (phone ? "-phone" : "") + ".png");
      QueltModelPreview::Close();
    };
    // The loop walks over a copy of the list, so it holds even if the list changes while the
    // previews run.
    for (RuntimeMadeObject* element : std::vector(RuntimeMadeObject::All.Get())) {
      const Kind kind = Quelt::UI::QueltObjectKinds::Of(element->mytype);
      if (kind != Kind::Image && kind != Kind::Video && kind != Kind::Audio && kind != Kind::Document) continue;
      QueltPreviewRequest item{.link = element->spawnedLink, .title = element->myName, .kind = kind};
      if (auto* record = dynamic_cast<TPDocument*>(element->objectData.get())) {
        item.data = *record;
        // The file named in the element's record goes before the link it was spawned with, which
        // stays as the fallback.
        item.link = record->Fichier.value_or(item.link);
      }
      show(element->mytype, item);
    }
    const std::string link = "https://quelt.example/globe.glb";
    // The bytes are kept under the link before the preview asks for it, so the model can come from
    // the cache and not from the network.
    CacheSystem::Instance->Keep(link, Files::Read(Assets::Made("samples/globe.glb")).value_or(""));
    show("model", {.link = link,
                   .title = "Globe",
                   .description = "A globe that stands on the floor. Turn it to find the oceans, and put it where "
                                  "everybody can see it. It is as high as a child, and as heavy as its wood."});
    show("shape", {.title = "Sphere", .shape = Quelt::UI::QueltObjectKinds::Shape::Sphere}, 0.5);
    show("broken", {.link = "https://quelt.example/none.png", .title = "A picture that has gone", .kind = Kind::Image});
    if (phone) continue;
    Lumiere lamp;
    lamp.Color = "#FFE3B8";
    show("light", {.title = "Reading lamp", .kind = Kind::Light, .data = lamp}, 0.5);
    TPTexte words;
    words.Text = "Welcome to the reading room";
    show("text", {.title = "Sign", .kind = Kind::Text, .data = words}, 0.5);
  }
}
