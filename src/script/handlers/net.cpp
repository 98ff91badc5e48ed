#include <algorithm>
#include <cstring>

#include "agents/agent.h"
#include "foundation/strings.h"
#include "net/game/net_manager.h"
#include "net/game/saved_passwords.h"
#include "net/game/warp_files.h"
#include "pray/export/creature_export.h"
#include "pray/pray_builder.h"
#include "pray/pray_manager.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"
#include "script/handlers/journal.h"
#include "script/operands.h"
#include "world/world.h"

namespace {

using LinkState = CParlixClient::LinkState;

NetManager& Manager() {
    return NetManager::Instance();
}

CParlixClient& Client() {
    return Manager().client;
}

UserId RequireUserId(const std::string& text) {
    const UserId user = ParseUserId(text);
    if (!user.IsValid()) VEXOMachine::ThrowNetRunError(NetRunError::NotUserId, text);
    return user;
}

// Commands that run again at each tick until they have what they wait for. Saved worlds know them
// by these numbers, those of their rows, on top of the machine's integers.
enum WaitingCommand : std::int32_t { line = 0, whon = 1, ruso = 9, unik = 10, stat = 11 };

void Wait(VEXOMachine& machine, WaitingCommand command) {
    machine.Block();
    machine.PushInteger(command);
}

// Whether the command has waited and runs again.
bool HasWaited(VEXOMachine& machine) {
    if (machine.IsBlocked()) machine.PopInteger();
    return machine.IsBlocked();
}

std::int32_t WordAt(const std::string& reply, std::size_t at) {
    std::int32_t word = 0;
    if (at + sizeof word <= reply.size()) std::memcpy(&word, reply.data() + at, sizeof word);
    return word;
}

void Dump(VEXOMachine& machine, const AgentSetRegister& agents, const char* heading) {
    std::ostream& output = machine.RequireOutput();
    const std::vector<std::string> keys = agents.GetKeys();
    output << keys.size() << heading << '\n';
    for (const std::string& key : keys) {
        output << key << ": ";
        for (const AgentHandle& agent : agents.GetAgents(key))
            output << (agent == machine.GetTarg() ? "targ " : "someone ");
        output << '\n';
    }
}

}  // namespace

// ---- The link -----------------------------------------------------------------------------------

HELP(NetHandlers, Command_NET_LINE) =
    "Goes online with 1, and offline with 0.  Set the user with @#NET: PASS@ first.  The script "
    "waits until the service has answered, which can take many ticks; @#NET: ERRA@ then tells "
    "whether it worked.  Ends the effect of @#INST@.  An error in scripts that run in one go, such "
    "as injected ones.";
void NetHandlers::Command_NET_LINE(VEXOMachine& machine) {
    const bool hasWaited = HasWaited(machine);
    const std::int32_t state = hasWaited ? machine.PopInteger() : machine.FetchInteger();
    if (!hasWaited) {
        if (state == 0) Manager().GoOffline();
        if (state != 1) return;
        if (Manager().GetUserName().empty()) VEXOMachine::ThrowNetRunError(NetRunError::NoUserName);
        Manager().GoOnline();
    }
    machine.Unblock();
    if (Client().GetLinkState() != LinkState::Connecting) return;
    machine.Block();
    machine.PushInteger(state);
    Wait(machine, line);
}

HELP(NetHandlers, IntegerRV_NET_LINE) =
    "Returns 1 if you are connected to the Parlix server, or 0 if you aren't.";
std::int32_t NetHandlers::IntegerRV_NET_LINE(VEXOMachine&) {
    return Client().IsOnline();
}

HELP(NetHandlers, IntegerRV_NET_ERRA) =
    "Returns how the last @#NET: LINE@ went:<br>0 - Unknown<br>1 - Connection OK<br>2 - Connection "
    "failed, you or the server are offline<br>3 - Connection failed, invalid user "
    "name/password<br>4 - Connection failed, you are already logged in elsewhere<br>5 - Connection "
    "failed, too many users for server<br>6 - Connection failed, internal error<br>7 - Connection "
    "failed, new client version required.<p>See also @#NET: RAWE@.";
std::int32_t NetHandlers::IntegerRV_NET_ERRA(VEXOMachine&) {
    if (Client().GetLinkState() != LinkState::Failed) return 1;
    switch (Client().GetLastError()) {
        case CParlixClient::Unreachable:
        case CParlixClient::NoReply:
            return 2;
        case 3:
            return 3;
        case 1:
            return 4;
        case 12:
            return 5;
        case 2:
        case CParlixClient::BadReply:
            return 6;
        case 14:
            return 7;
        default:
            return 0;
    }
}

HELP(NetHandlers, IntegerRV_NET_RAWE) =
    "Returns an internal error code from Parlix.  Only use this for display and diagnostic "
    "purpose, use @#NET: ERRA@ for documented error codes which you can rely on.";
std::int32_t NetHandlers::IntegerRV_NET_RAWE(VEXOMachine&) {
    return Client().GetLastError();
}

HELP(NetHandlers, StringRV_NET_HOST) =
    "Returns the hostname, port, id and friendly name on that host that we are currently "
    "connected to, or empty string if offline.  The fields are space separated, although the "
    "last field (friendly name) may contain spaces.";
void NetHandlers::StringRV_NET_HOST(VEXOMachine&, std::string& result) {
    result = Manager().DescribeHost();
}

HELP(NetHandlers,
     StringRV_NET_WHAT) = "For debugging only: returns what asks and sends in the background.";
void NetHandlers::StringRV_NET_WHAT(VEXOMachine&, std::string& result) {
    result = "Trellan";
}

HELP(NetHandlers, Command_NET_STAT) =
    "Stores how the connection is doing in four variables: the milliseconds since it was made, how "
    "many users are online, and how many bytes came and went.  All are 0 when offline.  Waits for "
    "the answer as @#NET: LINE@ does.";
void NetHandlers::Command_NET_STAT(VEXOMachine& machine) {
    HasWaited(machine);
    const auto reply = Manager().AskSlowly(PacketType::StatisticsQuery, {});
    if (!reply) return Wait(machine, stat);
    machine.Unblock();
    for (const std::size_t at : {32, 36, 44, 40})
        machine.FetchVariableReference().SetInteger(WordAt(*reply, at));
}

// ---- The player ---------------------------------------------------------------------------------

HELP(NetHandlers, Command_NET_PASS) =
    "Sets the name and the password with which @#NET: LINE@ logs in.  The name is saved with the "
    "world.  When the game variable @#engine_dodurovid_save_passwords@ is 1, the password is "
    "remembered, encrypted, and can be left empty the next time; otherwise a remembered one is "
    "forgotten.  An error while online.  See also @#NET: USER@.";
void NetHandlers::Command_NET_PASS(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    std::string password = machine.FetchString();
    if (Client().IsOnline()) VEXOMachine::ThrowNetRunError(NetRunError::IsOnline);
    if (password.empty()) password = SavedPasswords::Find(name);
    if (World::Current()->GetGameNumber("engine_dodurovid_save_passwords").GetInteger() == 1) {
        SavedPasswords::Save(name, password);
    } else {
        SavedPasswords::Forget(name);
    }
    Manager().SetUser(name, password);
}

HELP(NetHandlers,
     StringRV_NET_PASS) = "Returns the currently set username, as selected with @#PASS@.";
void NetHandlers::StringRV_NET_PASS(VEXOMachine&, std::string& result) {
    result = Manager().GetUserName();
}

HELP(NetHandlers, StringRV_NET_USER) =
    "Returns the user's numeric Parlix id, or an empty string if they have never logged in with "
    "this world since they last changed user name.";
void NetHandlers::StringRV_NET_USER(VEXOMachine&, std::string& result) {
    result = FormatUserId(Manager().GetUserId());
}

// ---- Other users --------------------------------------------------------------------------------

HELP(NetHandlers, Command_NET_WHON) =
    "From now on the target agent wants to know when a user comes and goes: the scripts @#User "
    "Online@ and @#User Offline@ run on it, with the user in @#_P1_@.  One of them runs at "
    "once, which ends the script that asks; when that is locked (see @#LOCK@) none does.  User "
    "Offline also runs when you go offline yourself.  @#NET: WHOF@ ends this.  May wait for the "
    "answer as @#NET: LINE@ does.";
void NetHandlers::Command_NET_WHON(VEXOMachine& machine) {
    const bool hasWaited = HasWaited(machine);
    const std::string user = hasWaited ? machine.PopString() : machine.FetchString();
    const AgentHandle target = hasWaited ? machine.PopAgent() : machine.GetTarg();
    const UserId id = ParseUserId(user);
    const std::optional<bool> online = Manager().AwaitStatus(id);
    if (!online) {
        Wait(machine, whon);
        machine.PushAgent(target);
        return machine.PushString(user);
    }
    machine.Unblock();
    Agent& agent = target.GetAgentReference();
    if (id.IsValid()) Manager().whoseWanted.Add(user, target);
    agent.ExecuteScriptForEvent(*online ? NetEvent::userOnline : NetEvent::userOffline, VEXOVar(0),
                                VEXOVar(user), VEXOVar(0));
}

HELP(NetHandlers, Command_NET_WHOF) =
    "Removes a user from the whose wanted list for the target agent.  See @#NET: WHON@.";
void NetHandlers::Command_NET_WHOF(VEXOMachine& machine) {
    const std::string user = machine.FetchString();
    Manager().ReduceWhoseWanted(
        [&](AgentSetRegister& wanted) { wanted.Remove(user, machine.GetTarg()); });
}

HELP(NetHandlers,
     Command_NET_WHOZ) = "Zap the target agent's whose wanted register, removing all entries.";
void NetHandlers::Command_NET_WHOZ(VEXOMachine& machine) {
    Manager().ReduceWhoseWanted(
        [&](AgentSetRegister& wanted) { wanted.RemoveFromAll(machine.GetTarg()); });
}

HELP(NetHandlers, Command_NET_WHOD) = "Dump debugging information about the whose wanted register.";
void NetHandlers::Command_NET_WHOD(VEXOMachine& machine) {
    Dump(machine, Manager().whoseWanted, " users in agent WWR");
}

HELP(NetHandlers, IntegerRV_NET_ULIN) =
    "Returns 1 if the specified user is online, or 0 if they are offline.  This is slow (i.e. "
    "has to call the server) unless the user is in the whose wanted register of any agent.  Use "
    "@#NET: WHON@ to add a user to the register.";
std::int32_t NetHandlers::IntegerRV_NET_ULIN(VEXOMachine& machine) {
    return Manager().QueryUserOnline(ParseUserId(machine.FetchString()));
}

HELP(NetHandlers, Command_NET_RUSO) =
    "Stores the id of a random user who is online in a variable.  It may be your own, and he may "
    "just have left.  Empty when offline.  Waits for the answer as @#NET: LINE@ does; use @#LOCK@ "
    "so that nothing interrupts the script.";
void NetHandlers::Command_NET_RUSO(VEXOMachine& machine) {
    HasWaited(machine);
    const auto reply = Manager().AskSlowly(PacketType::RandomUserQuery, Client().GetUserId(), 3);
    if (!reply) return Wait(machine, ruso);
    machine.Unblock();
    const bool found = WordAt(*reply, 28) != 0;
    const UserId user{WordAt(*reply, 12), static_cast<std::int16_t>(WordAt(*reply, 16))};
    machine.FetchVariableReference().SetString(found ? FormatUserId(user) : "");
}

HELP(NetHandlers, Command_NET_UNIK) =
    "Stores the name of a user in a variable, as he gives it when he logs in.  Empty when there is "
    "no such user, or when offline.  Waits for the answer as @#NET: LINE@ does.";
void NetHandlers::Command_NET_UNIK(VEXOMachine& machine) {
    const std::string text = HasWaited(machine) ? machine.PopString() : machine.FetchString();
    const UserId user = ParseUserId(text);
    std::string name;
    if (const std::string* known = Client().FindNickname(user)) {
        name = *known;
    } else if (user.IsValid()) {
        const auto reply = Manager().AskSlowly(PacketType::NicknameQuery, user);
        if (!reply) {
            Wait(machine, unik);
            return machine.PushString(text);
        }
        if (const std::string* told = Client().ReadNickname(user, *reply)) name = *told;
    }
    machine.Unblock();
    machine.FetchVariableReference().SetString(name);
}

// ---- Messages between scripts -------------------------------------------------------------------

HELP(NetHandlers, Command_NET_WRIT) =
    "Sends a message to a user's game: the script message_id runs there on all agents that "
    "@#NET: HEAR@ the channel, with the parameters and with your id in @#FROM@.  It is lost when "
    "he is offline.  Parameters can be numbers, texts and agents, but an agent arrives as "
    "@#NULL@.  Lists and blobs are an error.  See also @#MESG WRIT@.";
void NetHandlers::Command_NET_WRIT(VEXOMachine& machine) {
    constexpr std::size_t largestMessage = 65536;
    const UserId user = ParseUserId(machine.FetchString());
    ScriptMessage message;
    message.channel = machine.FetchString();
    message.event = machine.FetchInteger();
    for (VEXOVar* value : {&message.p1, &message.p2}) {
        machine.FetchVariable(*value);
    }
    for (const VEXOVar* value : {&message.p1, &message.p2}) {
        if (value->GetKind() == VEXOVar::Kind::List || value->GetKind() == VEXOVar::Kind::Blob)
            VEXOMachine::ThrowRunError(RunError::CantSendList);
    }
    const std::string payload = WriteScriptMessage(message);
    if (payload.size() <= largestMessage) Client().SendUserMessage(payload, user);
}

HELP(NetHandlers, Command_NET_HEAR) =
    "The target agent will now accept VEXO messages over the network on the specified channel, "
    "and execute their script as appropriate.  Use @#NET: WRIT@ to send the message.";
void NetHandlers::Command_NET_HEAR(VEXOMachine& machine) {
    const std::string channel = machine.FetchString();
    RequireTarg(machine);
    Manager().hear.Add(channel, machine.GetTarg());
}

HELP(NetHandlers, Command_NET_HEAD) =
    "Dump debugging informatino about who is @#NET: HEAR@ing on what channels.";
void NetHandlers::Command_NET_HEAD(VEXOMachine& machine) {
    Dump(machine, Manager().hear, " channels");
}

// ---- Files that travel --------------------------------------------------------------------------

HELP(NetHandlers, IntegerRV_NET_EXPO) =
    "Sends the target creature to a user: it leaves the world as with @#PRAY EXPO@, for a file "
    "that goes to him as soon as you are online.  He finds the sender with @#NET: FROM@.  If there "
    "is no such user, the file comes back as if you had sent it to yourself: see @#PRAY IMPO@.  "
    "Returns 0 when the creature has left, 1 when it or its unborn child is on the disk already, "
    "and 2 when you have never been online in this world under your present name.";
std::int32_t NetHandlers::IntegerRV_NET_EXPO(VEXOMachine& machine) {
    CreatureExport order;
    order.type = machine.FetchString();
    const UserId user = RequireUserId(machine.FetchString());
    Creature& creature = RequireCreatureTarg(machine);
    order.path = Manager().MakeOutboxFileName(user);
    order.toNetwork = true;
    order.largestFile = NetManager::largestFile;
    order.byItself = machine.GetOwner() == machine.GetTarg();
    try {
        return static_cast<std::int32_t>(ExportCreature(creature, order));
    } catch (const BasicException& error) {
        VEXOMachine::ThrowRunErrorFromException(error);
    }
}

HELP(NetHandlers, IntegerRV_NET_MAKE) =
    "Like @#PRAY MAKE@, only sends the made pray file to the specified user. This will arrive in "
    "their inbox, where it can be read with normal PRAY commands and deleted with @#PRAY KILL@.";
std::int32_t NetHandlers::IntegerRV_NET_MAKE(VEXOMachine& machine) {
    const bool ofWorld = machine.FetchInteger() == 0;
    std::string source = machine.FetchString();
    const std::string destination = machine.FetchString();
    const HeldVariable report(machine);
    MakeSafeFileName(source);
    const std::string journal = GetJournalFolder(ofWorld ? 0 : 1);
    if (journal.empty()) VEXOMachine::ThrowRunError(RunError::Other, "Journal Folder not found");
    const std::string path = Manager().MakeOutboxFileName(RequireUserId(destination));
    // Only a whole file gets the name under which it is sent.
    const std::string temporary = path + ".tmp";
    PrayBuild build = BuildPrayFile(journal, journal + source, temporary);
    if (GetFileStamp(ResolvePath(temporary)).size > std::int64_t(NetManager::largestFile))
        build = {false, build.report + "The file is too large to be sent\n"};
    report.Get().SetString(build.report);
    if (build.succeeded && RenameFile(temporary, path)) return 0;
    DeleteOneFile(temporary);
    return 1;
}

HELP(NetHandlers, StringRV_NET_FROM) =
    "Returns the user who has sent the file that a resource is in.  Empty when it didn't come by "
    "@#NET: EXPO@ or @#NET: MAKE@.  Unlike the \"Last Network User\" of an exported creature, this "
    "can't be forged.";
void NetHandlers::StringRV_NET_FROM(VEXOMachine& machine, std::string& result) {
    const std::string resource = machine.FetchString();
    result.clear();
    const PrayManager& files = PrayManager::Instance();
    if (files.CheckChunk(resource) == PrayManager::absent) return;
    const std::string file = files.GetChunkParentFile(resource);
    if (files.IsReceived(file) && GetFileExtension(file) == "warp")
        result = ExtractUserFromWarpFileName(file);
}
