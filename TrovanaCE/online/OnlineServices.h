// Owns the online client with its prompt queue and the news service, ties them to the screens and services that they need,
// and publishes them while it lives. Core thread only.
#pragma once

#include "online/OnlineClient.h"
#include "online/client/PromptQueue.h"
#include "poidata/NewsService.h"

class WorkSpace;

class OnlineServices {
public:
  // The work space has its process manager. Both must outlive it.
  OnlineServices(TrApp& app, WorkSpace& workSpace);
  ~OnlineServices();
  OnlineServices(const OnlineServices&) = delete;
  OnlineServices& operator=(const OnlineServices&) = delete;

  // Starts the client under the user's login, and the two jobs.
  void Start();

private:
  TrApp& app_;
  WorkSpace& workSpace_;
  PromptQueue prompts_;
  NewsService news_;
  TrOnlineClient client_;
};
