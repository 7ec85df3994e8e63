// Files the pictures that screens name.
#include "pictures.h"
#include "source.h"
#include <filesystem>
#include <fstream>
#include <iterator>
#include "rec/dd.h"
#include "rec/picture.h"

// Turns each .png file of a folder into one new record: the bytes are read whole, set beside a
// name, a kind and a format, and written; the first record that cannot be written ends the run
// with a throw.
void build_pictures(u16 dbcur, const std::string& folder)
{
    for (const std::string& path : files_in(folder, ".png")) {
        std::ifstream in(path, std::ios::binary);
        // The inner parentheses keep this from being read as the declaration of a function.
        std::string bytes((std::istreambuf_iterator<char>(in)), std::istreambuf_iterator<char>());
        MMD* picture = rcalc(dbcur, rec::dd::file);
        fdput(picture, rec::dd::name, 1, std::filesystem::path(path).stem().c_str());
        fixput<u16>(picture, rec::dd::kind, rec::dd::k_picture);
        fixput<u16>(picture, rec::dd::number, 1);
        fixput<u16>(picture, rec::picture::format, rec::picture::k_file);
        fixput<u32>(picture, rec::picture::size, u32(bytes.size()));
        fdbin(picture, rec::picture::image, bytes.data(), u32(bytes.size()));
        if (!rcwrtd(dbcur, picture)) throw refused("cannot write the picture " + path);
    }
}
