// One flame, whose frames run in a circle.
[settings]
    blendingmode = "additive";
[container]
    flame00; flame01; flame02; flame03; flame04; flame05; flame06; flame07;
    flame08; flame09; flame10; flame11; flame12; flame13; flame14; flame15;
