#pragma once
#include "service/net/Reply.h"

class Backend;

void AddFriends(Backend& backend);
void AddInvitations(Backend& backend);

HttpResponse Social(Json answer);  // with the time of the service, since both sides compare dates
