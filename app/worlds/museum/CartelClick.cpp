/*
 * Prints an exhibit's title and line on its label and opens its picture when the label is used.
 * The name in exhibit leads to the texts and to the picture, so it has to be set before OnCreate
 * runs.
 */
#include "app/worlds/museum/CartelClick.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/pictures/QueltPictureViewer.h"
#include "app/worlds/museum/PrintedWords.h"
#include "engine/bundles/Resources.h"
#include "engine/device/Texture.h"

using Quelt::Creator::QueltPictureViewer;

void CartelClick::OnCreate() {
  const std::string title = "museum.exhibit." + exhibit;
  PrintedWords::Add(node(), {{0, 0.96f, 0.01f}, 48, {0.3f, 0.21f}}, title, {title + ".line"});
  node().Add<QueltInteractable>([this](QueltInteractable& use) {
    use.SetPrompt("museum.label", "search");
    use.distance = 1.4f;
    use.height = 1.25f;
    use.highlight = false;
    use.targetArea = {this, [this](Bounds& area) {
                        const Vector3 plate = node().position() + Up;
                        // A cube of 20 cm, one metre above the node.
                        area = {plate - One * 0.1f, plate + One * 0.1f};
                      }};
    use.available = {this, [](bool& may) { may = may && !QueltPictureViewer::IsOpen(); }};
    use.Interacted.Listen(this, &CartelClick::OnCartelClick);
  });
}

void CartelClick::OnCartelClick() {
  // An exhibit without a picture opens nothing.
  if (const Own<Texture> picture = Resources::Get<Texture>("pictures/museum/" + exhibit))
    QueltPictureViewer::Show(Make<Sprite>(picture), Quelt::UI::QueltLoc::Get("museum.exhibit." + exhibit));
}
