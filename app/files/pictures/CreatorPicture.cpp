/*
 * Builds the nodes for one picture inside a frame and keeps trying to fill them from a link. Show
 * lays out an optional icon and, after it, an invisible image, then hands both to Bring, which
 * starts a Davinci request. Success makes the image visible and hides the icon; failure goes
 * through BringLater, which waits and calls Bring again with four times the patience.
 */
#include "app/files/pictures/CreatorPicture.h"

#include "app/backend/client/ApiConnection.h"
#include "app/files/pictures/Davinci.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

void Bring(Image& picture, Ref<Image> waiting, const std::string& link, int longest, float patience = 4);

Task<> BringLater(Ref<Image> picture, Ref<Image> waiting, std::string link, int longest, float patience) {
  co_await RealSeconds(patience);
  // The image may have gone during the wait; then the chain of attempts ends here.
  if (picture) Bring(*picture, waiting, link, longest, patience * 4);
}

// A question may be about it: a line that is down for a moment costs nobody the picture.
void Bring(Image& picture, Ref<Image> waiting, const std::string& link, int longest, float patience) {
  constexpr float Longest = 100;  // seconds
  Own<Davinci> loading = Davinci::get();
  loading->load(ApiConnection::Instance ? ApiConnection::Instance->Link(link) : link).into(picture);
  loading->setFadeTime(0).asThumbnail(longest).withLoadedAction(Action<>(&picture, [&picture, waiting] {
    picture.SetColor({1, 1, 1, 1});
    if (waiting) waiting->SetEnabled(false);
  }));
  // Waits run 4, 16 and 64 seconds; the attempt after those has a patience of 256, so it gets no
  // error action and is the last.
  if (!link.empty() && patience < Longest) {
    loading->withErrorAction({&picture, [&picture, waiting, link, longest, patience](const std::string&) {
                                BringLater(picture, waiting, link, longest, patience).Forget();
                              }});
  }
  loading->start();
}

}  // namespace

Image& CreatorPicture::Show(Node& frame, const std::string& link, const Look& look) {
  Ref<Image> waiting;
  if (look.icon > 0) {
    Image& icon = CreatorUI::Icon(frame, "image", look.icon, ColorRole::TextMuted);
    icon.node().name = "Waiting";
    icon.pointerTarget = false;
    CreatorUI::Loose(icon);
    icon.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
    waiting = icon;
  }
  Image& picture = Factory::Rect(frame, "Picture").node().Add<Image>();
  // Alpha 0 hides the empty image until the loaded action in Bring turns it white.
  picture.SetKeepsAspect(true).SetColor({1, 1, 1, 0});
  picture.pointerTarget = false;
  CreatorUI::Loose(picture);
  Factory::Stretch(picture.box(), look.inset);
  if (look.covers) {
    frame.Need<ShapeMask>();
    frame.Add<UI::QueltCoverPlaceholder>([&](UI::QueltCoverPlaceholder& keeper) {
      keeper.cover = picture;
      if (waiting) keeper.mark = waiting->node();
    });
  }
  Bring(picture, waiting, link, look.longest);
  return picture;
}

}  // namespace Quelt::Creator
