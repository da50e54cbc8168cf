#pragma once
class Backend;

void AddChatBot(Backend& backend);  // what people ask it: "/chat/get"
