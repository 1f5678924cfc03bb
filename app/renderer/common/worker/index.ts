import { Channel } from './channel';
import { DataStore } from './dataStore';
import { Preference } from './preference';
import { answerRequests } from './answerRequests';

answerRequests(new Channel('worker-channel'), new Preference(new DataStore('zyvo_preference')));
