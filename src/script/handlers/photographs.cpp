#include <cstdint>
#include <string>
#include <vector>

#include "display/camera_sprite.h"
#include "display/display_engine.h"
#include "display/line.h"
#include "display/main_camera.h"
#include "display/remote_camera.h"
#include "foundation/error_message.h"
#include "foundation/file_path.h"
#include "foundation/picture_formats.h"
#include "foundation/strings.h"
#include "images/image_codecs.h"
#include "images/picture_names.h"
#include "images/shared_gallery.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"
#include "world/world.h"

namespace {

[[noreturn]] void ThrowSnapshotError(const char* command) {
    throw Camera::CameraException(ErrorMessageHandler::Format("display_engine", 17, command), 0);
}

FilePath MakePhotographPath(const std::string& name, PictureCodec codec) {
    return {MakeSpriteFileName(name, codec), DirectoryKind::Images, true};
}

bool IsInWorld(const FilePath& file) {
    return FileExists(file.GetPlaceInWorld());
}

// A picture of a part of the world, taken by a camera that lives no longer than it.
class Photograph {
public:
    explicit Photograph(VEXOMachine& machine)
        : name(machine.FetchString()), camera(FetchRect(machine), rect, "", 10000) {
        camera.Refresh();
    }
    RenderTarget* GetPicture() const { return camera.GetSprite().GetTarget(); }

    const std::string name;
    // One of that name, in whichever colours
    const bool replacesOlder = IsInWorld(MakePhotographPath(name, PictureCodec::Pixels)) ||
                               IsInWorld(MakePhotographPath(name, PictureCodec::PNGs));

private:
    const Rect& FetchRect(VEXOMachine& machine) {
        const auto fetch = [&] { return KeepInWorld(machine.FetchInteger()); };
        const std::int32_t x = fetch();
        const std::int32_t y = fetch();
        const std::int32_t width = fetch();
        const std::int32_t height = fetch();
        machine.FetchInteger();  // a zoom factor that never had a meaning
        rect = {x - width / 2, y - height / 2, x - width / 2 + width, y - height / 2 + height};
        return rect;
    }

    Rect rect;
    RemoteCamera camera;
};

template <class Number>
void Append(std::string& bytes, Number number) {
    for (std::size_t i = 0; i < sizeof number; ++i) {
        bytes.push_back(static_cast<char>(number >> (8 * i)));
    }
}

// A sprite file of one image.
bool WritePhotograph16(const std::string& path, const std::vector<std::uint16_t>& pixels, int width,
                       int height) {
    constexpr std::uint32_t headerSize = 14;
    std::string file;
    Append(file, std::uint32_t{1});
    Append(file, std::uint16_t{1});
    Append(file, headerSize);
    Append(file, static_cast<std::uint16_t>(width));
    Append(file, static_cast<std::uint16_t>(height));
    for (const std::uint16_t pixel : pixels) {
        Append(file, pixel);
    }
    return ReplaceFile(path, file);
}

// A photograph takes the place of an older one of its name, also of one in the other colours.
void DropPhotograph(const std::string& name, PictureCodec codec) {
    DeleteOneFile(MakePhotographPath(name, codec).GetPlaceInWorld());
}

// In the world's journal, with the extension that the picture's kind has.
std::string JournalPath(std::string name, const char* extension) {
    MakeSafeFileName(name);
    if (!LowerCased(name).ends_with(extension)) name += extension;
    return FilePath(name, DirectoryKind::Journal, true).GetPlaceInWorld();
}

}  // namespace

HELP(DisplayHandlers, Command_SNAP) =
    "Takes a photograph of a place in the world, and keeps it as a sprite file of that name with "
    "one image, which agents can show.  x_centre and y_centre are the middle of the place in world "
    "coordinates, width and height its size.  Agents with the attribute Camera Shy are not on it.  "
    "Zoom_factor means nothing: give 100.  @#SNAX@ tells whether a name is taken, and @#LOFT@ "
    "gives up a photograph.  For true colours use @#SN32@.";
void DisplayHandlers::Command_SNAP(VEXOMachine& machine) {
    const Photograph photograph(machine);
    std::vector<std::uint16_t> pixels;
    int width = 0, height = 0;
    const FilePath file = MakePhotographPath(photograph.name, PictureCodec::Pixels);
    if (!DisplayEngine::Instance().ReadRenderTarget16(photograph.GetPicture(), pixels, width,
                                                      height) ||
        !WritePhotograph16(file.GetPlaceInWorld(), pixels, width, height)) {
        ThrowSnapshotError("DisplayHandlers::Command_SNAP");
    }
    DropPhotograph(photograph.name, PictureCodec::PNGs);
    World::Current()->MarkFileCreated(file, photograph.replacesOlder);
}

HELP(DisplayHandlers, Command_SN32) = "Takes a photograph like @#SNAP@, but in true colours.";
void DisplayHandlers::Command_SN32(VEXOMachine& machine) {
    const Photograph photograph(machine);
    std::vector<std::uint32_t> pixels;
    int width = 0, height = 0;
    const FilePath file = MakePhotographPath(photograph.name, PictureCodec::PNGs);
    if (!DisplayEngine::Instance().ReadRenderTarget32(photograph.GetPicture(), pixels, width,
                                                      height) ||
        !WriteS32File(file.GetPlaceInWorld(), {{{pixels.data(), width, height}}})) {
        ThrowSnapshotError("DisplayHandlers::Command_SN32");
    }
    DropPhotograph(photograph.name, PictureCodec::Pixels);
    World::Current()->MarkFileCreated(file, photograph.replacesOlder);
}

HELP(DisplayHandlers, Command_SNAW) =
    "Saves the whole window as the player sees it, as a picture of that name (.png) in the world's "
    "Journal directory.  The file is there after the next frame.";
void DisplayHandlers::Command_SNAW(VEXOMachine& machine) {
    const FilePath file(machine.FetchString() + ".png", DirectoryKind::Journal, true);
    const bool replacesOlder = IsInWorld(file);
    DisplayEngine::Instance().SetWindowSnapshotPath(file.GetPlaceInWorld());
    MainCamera::Instance().UpdateView(true);
    World::Current()->MarkFileCreated(file, replacesOlder);
}

HELP(DisplayHandlers, IntegerRV_SNAX) =
    "Returns 1 when there is a sprite file of that name already, and 0 when a photograph can have "
    "it.  See @#SNAP@.";
std::int32_t DisplayHandlers::IntegerRV_SNAX(VEXOMachine& machine) {
    return MakeSpriteFilePath(machine.FetchString()).Exists();  // a BMP is no photograph
}

HELP(DisplayHandlers, IntegerRV_LOFT) =
    "Gives up a photograph that @#SNAP@ or @#SN32@ took: its file goes away in time.  Returns 1, "
    "and changes nothing, when an agent still shows it, else 0.";
std::int32_t DisplayHandlers::IntegerRV_LOFT(VEXOMachine& machine) {
    const FilePath file = FindPhotograph(machine.FetchString());
    if (SharedGallery::IsGalleryLoaded(file.GetLocation())) return 1;
    World::Current()->MarkFileForBasement(file);
    return 0;
}

HELP(DisplayHandlers, Command_BMPS) =
    "Saves an image from the @#TARG@ agent's sprite file as a bitmap (.bmp). The pose is taken "
    "from the current base image, and for compound agents the current @#PART@ selects which part "
    "is saved. The file is written to the world's Journal directory under the given name (a .bmp "
    "extension is added if missing).";
void DisplayHandlers::Command_BMPS(VEXOMachine& machine) {
    RequireTarg(machine);
    const std::int32_t pose = machine.FetchInteger();
    const std::string path = JournalPath(machine.FetchString(), ".bmp");
    RequireTarg(machine).SaveImageAsBitmap(pose, path, machine.GetPart());
}

HELP(DisplayHandlers, Command_PNGS) =
    "Saves an image of the target agent like @#BMPS@, but as a .png file, which keeps its "
    "transparency.";
void DisplayHandlers::Command_PNGS(VEXOMachine& machine) {
    RequireTarg(machine);
    const std::int32_t pose = machine.FetchInteger();
    const std::string path = JournalPath(machine.FetchString(), ".png");
    RequireTarg(machine).SaveImageAsPng(pose, path, machine.GetPart());
}

HELP(DisplayHandlers, Command_PRNT) =
    "Saves an image of the target agent like @#PNGS@, under the first free name of \"print "
    "1.png\", \"print 2.png\" and so on.";
void DisplayHandlers::Command_PRNT(VEXOMachine& machine) {
    RequireTarg(machine);
    const std::int32_t pose = machine.FetchInteger();
    constexpr int mostPrints = 9999;
    for (int number = 1; number <= mostPrints; ++number) {
        const std::string path = JournalPath("print " + std::to_string(number), ".png");
        if (PathExists(path)) continue;
        RequireTarg(machine).SaveImageAsPng(pose, path, machine.GetPart());
        return;
    }
}

HELP(DisplayHandlers, Command_LINE) =
    "Adds a line to the target agent, between two places in the world.  r, g and b are its colour, "
    "0 to 255 each; 0 0 0 is a pale blue.  Stipple_on and stipple_off are the lengths of dashes "
    "and of the black between them in pixels, and 0 0 makes a solid line.  When both ends are the "
    "same place, all lines of the agent are removed.  A compound agent or vehicle keeps its lines "
    "only until its next tick.  Only what is in view at that moment is drawn.";
void DisplayHandlers::Command_LINE(VEXOMachine& machine) {
    RequireTarg(machine);
    std::int32_t numbers[9];
    for (std::int32_t& number : numbers) {
        number = machine.FetchInteger();
    }
    const auto& [x1, y1, x2, y2, red, green, blue, dashOn, dashOff] = numbers;
    Agent& agent = RequireTarg(machine);
    if (x1 == x2 && y1 == y2) {
        agent.ResetLines();
        return;
    }
    const auto byte = [](std::int32_t value) { return static_cast<std::uint8_t>(value); };
    agent.DrawLine({static_cast<float>(x1), static_cast<float>(y1)},
                   {static_cast<float>(x2), static_cast<float>(y2)},
                   {byte(red), byte(green), byte(blue), byte(dashOn), byte(dashOff), 0});
}
