#pragma once

#include "net/history_upload.h"
#include "world/modules.h"

// Brings the online service into the game: the engine calls it at every tick, and when worlds are
// loaded, saved and closed.
class NetworkImplementation : public NetworkInterface {
public:
    static NetworkImplementation& Instance();

    std::string GetName() const override { return "dodurovid"; }
    std::int32_t GetVersion() const override { return 148; }
    void ShutDown() override;
    void Update(std::uint32_t tick) override;

    void WorldClosing() override;
    void WorldRead() override;
    void WorldLoaded() override;
    bool HasModuleData() const override { return true; }
    bool Write(VivarionsArchive& archive) override;
    bool Read(VivarionsArchive& archive) override;
    void ReplaceAgent(const AgentHandle& original, const AgentHandle& copy) override;

    std::string GetUserId() const override;
    std::string GetUserName() const override;
    void UploadHistory(HistoryStore& histories) override;
    bool StampHistoryUser(HistoryStore& histories, const std::string& moniker) override;

private:
    void AnnounceLink();

    bool connected = false;  // as scripts have last been told
    HistoryUpload upload;
};
