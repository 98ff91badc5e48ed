#include "reference/doc_table.h"

const DocTable& GameVariablesTable() {
    static const DocTable table = {
        "Game Variables",
        {"Variable (for @#GAME@)", "Expected Type", "Default", "Description"},
        {
            {"@engine_debug_keys@", "Integer", "1",
             "<b>1</b> turns on the keys of the table @#Debug Keys@.  Those that aren't on the "
             "numeric keypad work with Shift held down."},
            {"@engine_full_screen_toggle@", "Integer", "1",
             "Alt+Enter switches between full screen and window; 0 stops that."},
            {"@engine_SkeletonUpdateDoubleSpeed@", "Integer", "0",
             "The skeletons of creatures are updated every second tick; with any value but 0, "
             "every tick."},
            {"@engine_creature_pickup_status@", "Integer", "0",
             "What a right click on a creature does.  0 picks it up, 1 holds its hand.  2 picks it "
             "up while Shift is held, and holds its hand otherwise.  3 is like 2, but picks up "
             "only creatures of the genus 1, or all when the GAME variable Tessick is 1."},
            {"@engine_dumb_vivarions@", "Integer", "0", "1 stops creatures from babbling."},
            {"@engine_pointerCanCarryObjectsBetweenMetaRooms@", "Integer", "0",
             "With 0 the pointer drops what it carries when the camera follows an agent to another "
             "metaroom.  With any other value it keeps it then, and also when a script says "
             "@#DROP@."},
            {"@engine_password@", "String", "&lt;NONE&gt;",
             "The world's password.  All that it does is to be what PSWD returns, so that the "
             "scripts that switch worlds can ask for it."},
            {"@engine_creature_template_size_in_mb@", "Integer", "0",
             "Room for the pictures of a creature on the disk, in megabytes.  0 stands for 6.  The "
             "file grows when the pictures of one stage of life need more."},
            {"@engine_near_death_track_name@", "String", "&lt;NONE&gt;",
             "The music track, with its MNG file before it if need be, that is played while a "
             "creature is close to death."},
            {"@engine_plane_for_lines@", "Integer", "9998",
             "The plane of lines that are drawn for agents, such as the wires between ports and "
             "the outlines of cabins for debugging."},
            {"@engine_synchronous_learning@", "Integer", "0",
             "With 0 creatures learn from every @#STIM@.  With 1 they learn only from a @#STIM@ "
             "that comes from the action they have in mind, done by the agent that they pay "
             "attention to."},
            {"@engine_metabolic_fairness@", "Integer", "0",
             "Rules that make life harder, added up.  1: creatures can't renew ATP by themselves, "
             "the body that every creature has keeps its least heartbeat, and a body that fails "
             "brings death the normal way.  2: a creature goes on to its next stage of life once "
             "its Life chemical (125) is below 1/255, even when the receptor for ageing hasn't "
             "fired.  3: both."},
            {"@engine_zlib_compression@", "Integer", "6",
             "How hard saved worlds and other archives are compressed: 0 not at all, 1 fastest, up "
             "to 9 smallest."},
            {"@engine_other_world@", "String", "&lt;NONE&gt;",
             "The name of another world, into whose journal folder @#FILE OOPE@ writes then."},
            {"@engine_dodurovid_save_passwords@", "Integer", "0",
             "1 keeps the passwords of the online service in password.cfg, 0 forgets them."},
            {},
            {"@engine_multiple_birth_first_chance@", "Float", "0.0",
             "The chance from 0 to 1 that a mating leads to more than one child."},
            {"@engine_multiple_birth_subsequent_chance@", "Float", "0.0",
             "The chance from 0 to 1 that there is one more child after the second."},
            {"@engine_multiple_birth_maximum@", "Integer", "1", "The most children of one mating."},
            {"@engine_multiple_birth_identical_chance@", "Float", "0.5",
             "The chance from 0 to 1 that the children have the same genes."},
            {},
            {"@engine_LengthOfDayInMinutes@", "Integer", "0",
             "How many minutes of game time a day has."},
            {"@engine_LengthOfSeasonInDays@", "Integer", "0",
             "How many days of game time a season has."},
            {"@engine_NumberOfSeasons@", "Integer", "0", "How many seasons a year has."},
            {},
            {"@engine_mute@", "Integer", "0", "1 mutes the MIDI player."},
            {"@engine_playAllSoundsAtMaximumLevel@", "Integer", "0",
             "With any value but 0, agents in view are heard at full volume and from the centre, "
             "and those out of view are silent."},
            {"@engine_usemidimusicsystem@", "Integer", "0",
             "With any value but 0, the music is MIDI files in place of MNG files."},
            {"@engine_mute_options@", "Integer", "0",
             "Whether sounds and music begin muted, as one of the values of @#MUTE@."},
            {"@engine_music_mood@", "Integer", "&lt;user.cfg&gt;",
             "What the generated (MNG) music follows in this world, in place of the option "
             "@#MusicMoodTracking@ of user.cfg.  Add up: 1 the mood of creatures, 2 their fear, 4 "
             "the @#THRT@ of the agents on the screen.  Fear and threat both drive the music's "
             "level of threat, which follows the higher one.  7 is all of them, 3 is mood and fear "
             "as in the classic engine, 0 nothing.  When the variable isn't set, user.cfg decides, "
             "whose own default is 7."},
            {},
            {"@zem_birthdate@", "String", "&lt;NONE&gt;",
             "The player's birthday, for the agent that celebrates it.  This engine does not use "
             "it; scripts may."},
            {"@zem_quittime@", "String", "&lt;NONE&gt;",
             "The time at which the game is to end, for the agent that counts down.  This engine "
             "does not use it; scripts may."},
            {"@zem_gamelengthIsPerDay@", "String", "&lt;NONE&gt;",
             "The longest time of play in a day, for the agent that counts down.  This engine does "
             "not use it; scripts may."},
            {"@zem_useparentmenu@", "Integer", "0",
             "Whether the countdown and birthday agents are in use.  This engine does not use it; "
             "scripts may."},
            {"@zem_CountdownClockAgent@", "Agent", "NULL",
             "The agent that gets the messages of the countdown.  This engine does not use it; "
             "scripts may."},
            {"@zem_BirthdayBannerAgent@", "Agent", "NULL",
             "The agent that gets the messages about birthdays.  This engine does not use it; "
             "scripts may."},
            {},
            {"@engine_chattiness_chance@", "Float", "0.14",
             "The chance from 0.0 to 1.0 that a creature answers with its own opinion: 0.14 is "
             "14%, or about once in 7 times."},
            {},
            {"@engine_distance_before_port_line_warns@", "Float", "600.0",
             "From this length on, the wire between two ports pulses red in place of blue, to warn "
             "that it will soon snap."},
            {"@engine_distance_before_port_line_snaps@", "Float", "800.0",
             "The length at which the wire between two ports snaps."},
        }};
    return table;
}
