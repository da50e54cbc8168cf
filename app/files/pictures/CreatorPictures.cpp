#include "app/files/pictures/CreatorPictures.h"

#include "app/backend/client/ApiConnection.h"
#include "app/files/pictures/Davinci.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {
std::string Whole(const std::string& link) {
  return ApiConnection::Instance ? ApiConnection::Instance->Link(link) : link;
}
}  // namespace

Task<Own<Sprite>> CreatorPictures::Get(std::string link) {
  if (link.empty()) co_return nullptr;
  try {
    co_return co_await Davinci::Picture(Whole(link));
  } catch (const Cancelled&) {
    throw;
  } catch (const std::exception&) {
    co_return nullptr;
  }
}

Task<Own<Sprite>> CreatorPictures::GetFor(std::string link, Ref<Object> place) {
  Own<Sprite> picture = co_await Get(link);
  for (const float wait : {4.0f, 16.0f, 64.0f}) {
    if (picture || link.empty() || !place) break;
    co_await RealSeconds(wait);
    if (place) picture = co_await Get(link);
  }
  co_return picture;
}

void CreatorPictures::Keep(const std::string& link, const std::string& file) { Davinci::Keep(Whole(link), file); }

}  // namespace Quelt::Creator
