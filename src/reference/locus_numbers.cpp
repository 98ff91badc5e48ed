/*
 * Two tables for the reference page list the loci of receptors and of emitters, with a row for a
 * locus or for a range of them. The rows for the brain and the drives are shared:
 * BetweenBrainAndDrives puts them around the rows that differ, so a change to them reaches both
 * tables. The cells are HTML, with a non-breaking space where a value is the same as above or
 * where there is nothing to say. Each table is built when its function is first called and then
 * kept.
 */
#include "reference/doc_table.h"

// Receptors set values of a creature, emitters read them. Both name a value by three numbers.

namespace {

using Rows = std::vector<DocTable::Row>;

// Brain and drives are the same in both tables.
Rows BetweenBrainAndDrives(const Rows& others) {
    // A neuron takes four loci, one for each of its states: state s of neuron n is locus 4 * n +
    // s. So neuron 1 has 4 to 7, and neuron 63, the last one listed, has 63 * 4 = 252 to 255. The
    // row of dots stands for the neurons between. The empty row that closes the group makes
    // WriteTable repeat the headings.
    Rows rows = {
        {"0 Brain", "Lobe tissue ID defined in genome", "0-3", "Neuron 0 states 0 to 3.", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "4-7", "Neuron 1 states 0 to 3.", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "...", "...", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "252-255", "Neuron 63 states 0 to 3.", "&nbsp;"},
        {},
    };
    // These rows leave the organ blank, because they go on under "1 Creature", which the rows
    // passed in have opened. The tissue is named once, in the first row. Drive n has locus n, from
    // 0 to 19. Because of the empty row at the end, both tables close with the headings once more.
    const Rows drives = {
        {"&nbsp;", "5 Drives", "0", "Drive 0", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "1", "Drive 1", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "2", "Drive 2", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "3", "Drive 3", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "4", "Drive 4", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "5", "Drive 5", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "6", "Drive 6", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "7", "Drive 7", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "8", "Drive 8", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "9", "Drive 9", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "10", "Drive 10", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "11", "Drive 11", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "12", "Drive 12", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "13", "Drive 13", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "14", "Drive 14", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "15", "Drive 15", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "16", "Drive 16", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "17", "Drive 17", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "18", "Drive 18", "&nbsp;"},
        {"&nbsp;", "&nbsp;", "19", "Drive 19", "&nbsp;"},
        {},
    };
    // The order counts: the drives take their organ from the rows before them, so others has to
    // come first and to open "1 Creature". It also has to end with an empty row, which parts the
    // drives from the last tissue; nothing adds one here.
    rows.insert(rows.end(), others.begin(), others.end());
    rows.insert(rows.end(), drives.begin(), drives.end());
    return rows;
}

}  // namespace

// The values that a receptor can set. The table's title is also the anchor of its heading on the
// page, so a link to it has to use the very same words.
const DocTable& ReceptorLociTable() {
    // Five headings, and five cells in each row that isn't empty. Under Sensorimotor two series
    // share one count: the involuntary actions have 0 to 7 and the gaits go on from 8, so gait g
    // is locus 8 + g and gait 16 is 24. The empty row between them repeats the headings but
    // doesn't restart the numbers. The involuntary actions 0 to 6 match the scripts 64 to 70 of
    // ScriptNumbersTable in the same order: 2 is sneezing, and 66 is the script "Sneeze".
    static const DocTable table = {
        "Receptor Locus Numbers",
        {"'Organ'", "Tissue", "Locus ID", "Name", "Description"},
        BetweenBrainAndDrives({
            {"1 Creature", "0 Somatic", "0", "Age 0", "Turns a baby into a child when it is on."},
            {"&nbsp;", "&nbsp;", "1", "Age 1", "Turns a child into an adolescent."},
            {"&nbsp;", "&nbsp;", "2", "Age 2", "Turns an adolescent into a youth."},
            {"&nbsp;", "&nbsp;", "3", "Age 3", "Turns a youth into an adult."},
            {"&nbsp;", "&nbsp;", "4", "Age 4", "Makes an adult old."},
            {"&nbsp;", "&nbsp;", "5", "Age 5", "Makes an old creature senile."},
            {"&nbsp;", "&nbsp;", "6", "Age 6", "A senile creature dies of old age, at once."},
            {},
            {"&nbsp;", "1 Circulatory", "0-31", "Floating", "&nbsp;"},
            {},
            {"&nbsp;", "2 Reproductive", "0", "Ovulate",
             "A low value removes the egg or sperm (\".Gamete\") that the creature has; a high "
             "value gives it one."},
            {"&nbsp;", "&nbsp;", "1", "Receptive",
             "Above 0 a female is ready to conceive from the sperm that reaches her."},
            {"&nbsp;", "&nbsp;", "2", "Chanceofmutation", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "3", "Degreeofmutation", "&nbsp;"},
            {},
            {"&nbsp;", "3 Immune", "0", "Die",
             "The creature dies when it is on: of ill health, poison, hunger and the like."},
            {},
            {"&nbsp;", "4 Sensorimotor", "0", "Involuntary 0", "Makes the creature flinch."},
            {"&nbsp;", "&nbsp;", "1", "Involuntary 1", "Laying an egg."},
            {"&nbsp;", "&nbsp;", "2", "Involuntary 2", "Sneezing."},
            {"&nbsp;", "&nbsp;", "3", "Involuntary 3", "Coughing."},
            {"&nbsp;", "&nbsp;", "4", "Involuntary 4", "Shivering."},
            {"&nbsp;", "&nbsp;", "5", "Involuntary 5", "Sleeping."},
            {"&nbsp;", "&nbsp;", "6", "Involuntary 6", "Fainting."},
            {"&nbsp;", "&nbsp;", "7", "Involuntary 7", "Drowning."},
            {},
            {"&nbsp;", "&nbsp;", "8", "Gait 0",
             "These loci choose how the creature walks; gait 0 is the usual one."},
            {"&nbsp;", "&nbsp;", "9", "Gait 1", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "10", "Gait 2", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "11", "Gait 3", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "12", "Gait 4", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "13", "Gait 5", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "14", "Gait 6", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "15", "Gait 7", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "16", "Gait 8", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "17", "Gait 9", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "18", "Gait 10", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "19", "Gait 11", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "20", "Gait 12", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "21", "Gait 13", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "22", "Gait 14", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "23", "Gait 15", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "24", "Gait 16", "&nbsp;"},
            {},
        })};
    // The one table lives until the program ends, so a caller may keep the reference or a pointer
    // to it.
    return table;
}

// The values that an emitter can read. A number can't be carried over from the receptors by name:
// under Reproductive "Ovulate" is 0 there and 2 here, and "Receptive" is 1 there and 3 here,
// because "Fertile" and "Pregnant" come first.
const DocTable& EmitterLociTable() {
    // The organ and its first tissue have rows of their own here, ahead of the first locus, while
    // the receptors name them in the same row as that locus. The rows marked as deprecated still
    // take up their numbers, so the loci after them stay where they are: "Air Quality" is 9,
    // though it would be 3 if the list were closed up.
    static const DocTable table = {
        "Emitter Locus Numbers",
        {"'Organ'", "Tissue", "Locus ID", "Name", "Description"},
        BetweenBrainAndDrives({
            {"1 Creature", "&nbsp;", "&nbsp;", "&nbsp;", "&nbsp;"},
            {"&nbsp;", "0 Somatic", "&nbsp;", "&nbsp;", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "0", "Muscles",
             "How much energy the creature has spent on moving in this tick."},
            {},
            {"&nbsp;", "1 Circulatory", "0-31", "Floating", "&nbsp;"},
            {},
            {"&nbsp;", "2 Reproductive", "0", "Fertile",
             "On while a male has a sperm, or a female an egg."},
            {"&nbsp;", "&nbsp;", "1", "Pregnant", "On while a female has both an egg and a sperm."},
            {"&nbsp;", "&nbsp;", "2", "Ovulate",
             "A low value removes the egg or sperm (\".Gamete\") that the creature has; a high "
             "value gives it one."},
            {"&nbsp;", "&nbsp;", "3", "Receptive",
             "Above 0 a female is ready to conceive from the sperm that reaches her."},
            {"&nbsp;", "&nbsp;", "4", "Chance of Mutation", "&nbsp;"},
            {"&nbsp;", "&nbsp;", "5", "Degree of Mutation", "&nbsp;"},
            {},
            {"&nbsp;", "3 Immune", "0", "Dead",
             "Above 0 once the creature is dead, so that its chemistry can go on."},
            {},
            {"&nbsp;", "4 Sensorimotor", "0", "Constant",
             "Always 1.0, for emitters that work all the time."},
            {"&nbsp;", "&nbsp;", "1", "Asleep", "1.0 while the creature sleeps, otherwise 0.0."},
            {"&nbsp;", "&nbsp;", "2", "Coldness (DEPRECATED)", ""},
            {"&nbsp;", "&nbsp;", "3", "Hotness (DEPRECATED)", ""},
            {"&nbsp;", "&nbsp;", "4", "Lightlevel (DEPRECATED)", ""},
            {"&nbsp;", "&nbsp;", "5", "Crowdedness",
             "How many others of the creature's own kind are about, and how near they are: the "
             "level, in its room, of the CA that it emits itself."},
            {"&nbsp;", "&nbsp;", "6", "Radiation (DEPRECATED)", ""},
            {"&nbsp;", "&nbsp;", "7", "Timeofday (DEPRECATED)", ""},
            {"&nbsp;", "&nbsp;", "8", "Season (DEPRECATED)", ""},
            {"&nbsp;", "&nbsp;", "9", "Air Quality",
             "How well the creature can breathe: 1.0 in air, 0.0 in water, which is in rooms of "
             "the types 8 and 9."},
            {"&nbsp;", "&nbsp;", "10", "Upslope",
             "How steep the ground is where the creature faces."},
            {"&nbsp;", "&nbsp;", "11", "Downslope",
             "How steep the ground is where the creature faces."},
            {"&nbsp;", "&nbsp;", "12", "Headwind (DEPRECATED)", ""},
            {"&nbsp;", "&nbsp;", "13", "Tailwind (DEPRECATED)", ""},
            {},
        })};
    // Shared by reference in the same way as the table of the receptors; the two have no rows in
    // common in memory, as BetweenBrainAndDrives makes new ones at each call.
    return table;
}
