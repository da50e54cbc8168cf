#pragma once
class Backend;

void AddFriends(Backend& backend);
